#include "battle/ui/status_display.h"

void StatusDisplay::update(const Target&) {}

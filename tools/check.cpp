// Reads all content as the game does and ends with status 1 if a line of it is wrong.
#include "stage/content.h"

int main() { return stage::content("texts/words.tsv").empty(); }

// The pictures that the story is told with (figures/pictures), with their figures painted in; 700 x 400.
#pragma once
#include "stage/picture.h"

namespace anim {

stage::Picture storyPicture(int number);

}  // namespace anim

/*
 * Lays text out with Pango at one fixed letter size, scales the result to the wanted size and
 * paints it from masks of single letters into bitmaps for the canvas. Measuring and drawing read
 * the same laid out lines, so boxes and pixels agree. One Typesetter holds the Pango layout and
 * the caches of lines, masks and bitmaps; its methods don't lock, so the free functions take its
 * lock before they call it. Each attempt at breaking lines changes the shared layout, and the
 * letters are placed from the state that the last attempt left.
 */
#include "stage/text.h"

#include <hb.h>
#include <pango/pangocairo.h>

#include <algorithm>
#include <cstring>
#include <list>
#include <map>
#include <mutex>
#include <set>
#include <tuple>
#include <unordered_map>

#include "stage/log.h"

namespace stage {
namespace {

constexpr char family[] = "Noto Sans CJK SC";
// Lines are laid out at this letter size and then scaled, so that they break at the same places in every window.
constexpr double em = 64;
// A stroke in the letters' own colour rounds their corners.
constexpr double rounding = 0.022;
// Bytes of finished bitmaps to keep, 24 MiB; beyond that the ones unused for longest go.
constexpr std::size_t mostKept = std::size_t(24) << 20;
constexpr double scrap = 3.1;  // a paragraph's last line shouldn't be narrower, in letter heights
constexpr const char* softHyphen = "\u00ad";
constexpr char asideFrom = '\x0e', asideTo = '\x0f';

// Takes the marks of aside() out; what stood between them becomes a fainter part.
std::string plain(const std::string& text, Colour colour, std::vector<TextPart>& parts) {
  // Fainter by its alpha alone: 255 becomes 153.
  colour.a = std::uint8_t(colour.a * 0.6);
  std::string words;
  // Offsets count the bytes kept so far, without the marks: "ab", a mark, "cd" and a mark give the
  // part from 2 to 4. Until its closing mark comes, a part ends at text.size(), which is past the
  // last letter, so an aside left open reaches to the end.
  for (char c : text)
    if (c == asideFrom) parts.push_back({words.size(), text.size(), colour});
    else if (c == asideTo) parts.back().to = words.size();
    else words += c;
  return words;
}

// A placed letter, already scaled to the final size but not yet to pixels. Its font pointer stays
// good because the Typesetter holds a reference to each font that it has placed.
struct Letter {
  PangoFont* font;
  PangoGlyph glyph;
  double x, y;  // on its baseline, in units
  double width;
  int line;
  std::size_t at;  // the byte of the text
};

struct Lines {
  double size = 0;  // after shrinking
  Box box;
  std::vector<Letter> letters;
};

// left and top are counted from the letter's origin on its baseline, so top is usually negative.
struct Mask {  // how much a letter covers each pixel
  int left = 0, top = 0, width = 0, height = 0;
  std::vector<std::uint8_t> cover;
};

// Points into the Typesetter's cache of masks, so it may not outlive the next clearing of that
// cache.
struct Print {  // a letter's mask at its place in pixels
  const Mask* mask;
  int x, y;
  Colour colour;
};

// The part of a line's free room that lies on its left.
double roomOnLeft(TextStyle::Align align) {
  if (align == TextStyle::left) return 0;
  return align == TextStyle::centre ? 0.5 : 1;
}

// All work goes through one Pango layout, which holds only one text at a time, and the caches are
// plain containers. So whoever calls a method must hold `lock` for as long as a returned reference
// is used.
class Typesetter {
 public:
  Typesetter() {
    map = pango_cairo_font_map_new();
    context = pango_font_map_create_context(map);
    cairo_font_options_t* options = cairo_font_options_create();  // not the desktop's
    cairo_font_options_set_antialias(options, CAIRO_ANTIALIAS_GRAY);
    // Hinting would fit the letters to the pixel grid at size 64, which is wrong once they are
    // scaled to another size.
    cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_NONE);
    cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_OFF);
    pango_cairo_context_set_font_options(context, options);
    cairo_font_options_destroy(options);
    // Rounded places would be whole pixels at size 64, and scaling up would show the uneven gaps.
    pango_context_set_round_glyph_positions(context, false);
    pango_context_set_language(context, pango_language_from_string("zh-cn"));
    PangoFontDescription* face = pango_font_description_from_string((std::string(family) + ", Bold").c_str());
    pango_font_description_set_absolute_size(face, em * PANGO_SCALE);
    layout = pango_layout_new(context);
    pango_layout_set_font_description(layout, face);
    if (PangoFont* font = pango_context_load_font(context, face)) {
      // Pango quietly takes another font when the wanted one is missing, so the name of the font
      // it did load has to be compared.
      PangoFontDescription* found = pango_font_describe(font);
      own = std::strcmp(pango_font_description_get_family(found), family) == 0;
      pango_font_description_free(found);
      g_object_unref(font);
    }
    if (!own) log("the font ", family, " is missing, another one stands in (fonts-noto-cjk)");
    pango_font_description_free(face);
    pango_attr_list_insert(narrow, pango_attr_font_features_new("pwid"));
  }

  // The reference stays good until a later call empties the cache, so it is only for use under the
  // lock.
  const Lines& lines(const std::string& text, const TextStyle& style) {
    // Only what moves letters is in the key. Colour and outline are left out, so texts that differ
    // in these alone share their lines.
    std::string key = text + '\n' + std::to_string(style.size) + '/' + std::to_string(style.width) + '/' +
                      std::to_string(style.shrinkTo) + '/' + std::to_string(style.lineHeight) + char('0' + style.align);
    auto known = broken.find(key);
    if (known != broken.end()) return known->second;
    // Must come before the new entry is made, or it would be thrown away with the rest.
    if (broken.size() > 4000) broken.clear();
    Lines& lines = broken[key];
    pango_layout_set_text(layout, text.c_str(), int(text.size()));
    pango_layout_set_attributes(layout, isChinese(text) ? nullptr : narrow);
    lines.size = style.size;
    bool wholeWords = false;
    if (style.shrinkTo > 0) {
      wholeWords = fits(lines.size, style);
      // Each step takes 4 %: 20, 19.2, 18.43 and so on. It gives up at 0.4 of the size or just
      // below, after 23 steps, and then words may be broken.
      while (!wholeWords && lines.size > style.size * 0.4) {
        lines.size *= 0.96;
        wholeWords = fits(lines.size, style);
      }
    }
    // Words may be broken at any letter if shrinking failed or wasn't asked for; Pango does so
    // only where a word is too long for a line.
    const PangoWrapMode how = wholeWords ? PANGO_WRAP_WORD : PANGO_WRAP_WORD_CHAR;
    const int hyphens = breakAt(lines.size, style, how);
    // A failed attempt leaves the layout at some narrower width, so it has to be broken at the
    // full width again. A successful one stays as it is, and place() still aligns its lines within
    // the full width.
    if (endsInScrap() && !breakNarrower(lines.size, style, hyphens)) breakAt(lines.size, style, how);
    place(lines, style);
    return lines;
  }

  std::shared_ptr<const Bitmap> bitmap(const std::string& text, const TextStyle& style,
                                       const std::vector<TextPart>& parts, double scale) {
    // The key holds everything that changes a pixel. A value missing here would bring back a
    // bitmap drawn for another style.
    std::string key = text;
    // Values go in one by one, as raw bytes. Copying a whole struct would take its padding along,
    // whose bytes may differ between equal styles.
    auto add = [&](const auto& value) { key.append(reinterpret_cast<const char*>(&value), sizeof value); };
    add(style.size);
    add(style.width);
    add(style.shrinkTo);
    add(style.lineHeight);
    add(style.outlineWidth);
    add(scale);
    add(style.colour);
    add(style.outline);
    add(style.align);
    for (const TextPart& part : parts) {
      add(part.from);
      add(part.to);
      add(part.colour);
    }
    auto known = byKey.find(key);
    if (known != byKey.end()) {
      // Moves the entry to the front without copying it; iterators into a list survive this, so
      // byKey needs no change.
      kept.splice(kept.begin(), kept, known->second);
      return known->second->second;
    }
    auto drawn = draw(lines(text, style), style, parts, scale);
    kept.emplace_front(key, drawn);
    byKey[key] = kept.begin();
    // Four bytes a pixel, and 400 as an allowance for the rest. Dropping an entry must subtract
    // the same sum, or `used` drifts.
    used += drawn->pixels.size() * 4 + 400;
    // The newest entry stays even if it is over the limit by itself. A dropped bitmap lives on
    // while somebody still holds its pointer.
    while (used > mostKept && kept.size() > 1) {
      used -= kept.back().second->pixels.size() * 4 + 400;
      // The key is read from the list's last entry, so this has to come before pop_back().
      byKey.erase(kept.back().first);
      kept.pop_back();
    }
    return drawn;
  }

  std::mutex lock;
  bool own = false;  // the game's typeface is there

 private:
  // Returns how many words are broken at their soft hyphens.
  int breakAt(double size, const TextStyle& style, PangoWrapMode how) {
    pango_layout_set_wrap(layout, how);
    // The width as it would be at letter size 64: 300 at size 16 becomes 300 / 16 * 64 = 1200.
    // Pango takes -1 for no limit.
    pango_layout_set_width(layout, style.width > 0 ? int(style.width / size * em * PANGO_SCALE) : -1);
    // Pango puts its own hyphens in whenever it breaks the lines anew, so they are replaced after
    // each change of width.
    return std::strstr(pango_layout_get_text(layout), softHyphen) ? narrowHyphens() : 0;
  }

  // A paragraph ends in a line with a single character or a tiny word.
  bool endsInScrap() {
    const int count = pango_layout_get_line_count(layout);
    // One past the last line counts as a beginning too, so the text's last line is also the end of
    // a paragraph.
    auto begins = [&](int i) { return i == count || pango_layout_get_line_readonly(layout, i)->is_paragraph_start; };
    for (int i = 0; i < count; ++i) {
      // Skips lines that aren't the last of their paragraph, and paragraphs of a single line,
      // which are short by nature.
      if (begins(i) || !begins(i + 1)) continue;
      PangoRectangle all;
      pango_layout_line_get_extents(pango_layout_get_line_readonly(layout, i), nullptr, &all);
      if (all.width < scrap * em * PANGO_SCALE) return true;
    }
    return false;
  }

  // Sets the same number of lines a little narrower, so that the last one gets more words. Returns false if that isn't
  // possible without breaking more words than the `hyphens` that are broken already.
  bool breakNarrower(double size, TextStyle style, int hyphens) {
    // Still the count at the full width, as the caller has just broken the lines there.
    const int count = pango_layout_get_line_count(layout);
    const double full = style.width;
    for (double part : {0.96, 0.92, 0.88, 0.84, 0.8, 0.76}) {
      style.width = full * part;
      // An even narrower width would hardly need fewer lines or hyphens, so the search ends here.
      if (breakAt(size, style, PANGO_WRAP_WORD) > hyphens || pango_layout_get_line_count(layout) > count) return false;
      PangoRectangle all;
      pango_layout_get_extents(layout, nullptr, &all);
      // Compares the real width with the full one; both sides are multiplied by 64 * PANGO_SCALE
      // instead of dividing. Narrower lines are fine as long as nothing leaves the full width.
      if (all.width * size > full * em * PANGO_SCALE) return false;  // one long word stands out
      if (!endsInScrap()) return true;
    }
    return false;
  }

  // The hyphen that a broken word gets would be as wide as a Chinese character. Returns how many there are.
  int narrowHyphens() {
    int count = 0;
    for (int i = 0; i < pango_layout_get_line_count(layout); ++i) {
      // Not the read-only call, since the glyphs of this line are changed below.
      GSList* last = g_slist_last(pango_layout_get_line(layout, i)->runs);
      auto* part = last ? static_cast<PangoLayoutRun*>(last->data) : nullptr;
      if (!part || !part->glyphs->num_glyphs || !part->item->analysis.font) continue;
      // log_clusters counts from the start of the run's item, so the item's offset is added to get
      // the byte in the whole text.
      const int end = part->glyphs->num_glyphs - 1, at = part->item->offset + part->glyphs->log_clusters[end];
      PangoGlyphInfo& glyph = part->glyphs->glyphs[end];
      PangoFont* font = part->item->analysis.font;
      hb_codepoint_t hyphen;
      // Only a soft hyphen that shows is replaced: elsewhere it is an empty glyph. It takes two
      // bytes in UTF-8, hence the 2. If the font has no plain hyphen, Pango's own stays.
      if (glyph.glyph == PANGO_GLYPH_EMPTY || std::strncmp(pango_layout_get_text(layout) + at, softHyphen, 2) != 0 ||
          !hb_font_get_nominal_glyph(pango_font_get_hb_font(font), '-', &hyphen))
        continue;
      PangoRectangle room;
      pango_font_get_glyph_extents(font, hyphen, nullptr, &room);
      glyph.glyph = hyphen;
      // The width changes along with the glyph, so that place() measures and aligns the line by
      // the narrow hyphen.
      glyph.geometry = {room.width, 0, 0};
      ++count;
    }
    return count;
  }

  bool fits(double size, const TextStyle& style) {
    breakAt(size, style, PANGO_WRAP_WORD);
    // Allows 2 % too much height: two lines at size 15 and a line height of 1.3 need 39, and a box
    // of 40 takes up to 40.8.
    if (pango_layout_get_line_count(layout) * style.lineHeight * size > style.shrinkTo * 1.02) return false;
    PangoRectangle all;
    pango_layout_get_extents(layout, nullptr, &all);  // one long word may still stand out
    // One pixel at size 64 is allowed for rounding.
    return style.width <= 0 || all.width <= pango_layout_get_width(layout) + PANGO_SCALE;
  }

  void place(Lines& lines, const TextStyle& style) {
    // `unit` turns Pango's units into those of the canvas: at size 16 it is 16 / 64 / 1024.
    double unit = lines.size / em / PANGO_SCALE, high = lines.size * style.lineHeight, widest = 0;
    int count = pango_layout_get_line_count(layout);
    for (int i = 0; i < count; ++i) {
      PangoLayoutLine* line = pango_layout_get_line_readonly(layout, i);
      PangoRectangle all;
      pango_layout_line_get_extents(line, nullptr, &all);
      double width = all.width * unit;
      // The baseline lies 0.38 of the size below the middle of the line. At size 20 and a line
      // height of 1.3, the second line has it at 26 * 1.5 + 7.6 = 46.6.
      double x = (style.width - width) * roomOnLeft(style.align), y = high * (i + 0.5) + lines.size * 0.38;
      widest = std::max(widest, width);
      for (GSList* run = line->runs; run; run = run->next) {
        auto* part = static_cast<PangoLayoutRun*>(run->data);
        PangoFont* font = part->item->analysis.font;
        if (!font) continue;  // no font is installed
        // One reference for each font, taken when it is first seen. Without it a freed font's
        // address could go to another font, and the masks, which are looked up by address, would
        // show wrong letters.
        if (fonts.insert(font).second) g_object_ref(font);
        for (int g = 0; g < part->glyphs->num_glyphs; ++g) {
          const PangoGlyphInfo& info = part->glyphs->glyphs[g];
          // Letters that no font has are left out rather than drawn as boxes, but x still moves on
          // by their width.
          if (info.glyph != PANGO_GLYPH_EMPTY && !(info.glyph & PANGO_GLYPH_UNKNOWN_FLAG))
            lines.letters.push_back({font, info.glyph, x + info.geometry.x_offset * unit,
                                     y + info.geometry.y_offset * unit, info.geometry.width * unit, i,
                                     std::size_t(part->item->offset + part->glyphs->log_clusters[g])});
          x += info.geometry.width * unit;
        }
      }
    }
    lines.box = {(style.width - widest) * roomOnLeft(style.align), 0, widest, count * high};
  }

  // A letter, `size` pixels high, with a stroke of this many pixels; `part` quarters of a pixel to the right.
  const Mask& mask(const Letter& letter, double size, double stroke, int part) {
    // Size and stroke count in 32nds of a pixel, so sizes that differ by less can share a mask.
    auto key = std::tuple(letter.font, letter.glyph, int(size * 32), int(stroke * 32), part);
    // A std::map never moves its entries, so a reference to a mask stays good while others are
    // added.
    auto [known, fresh] = masks.try_emplace(key);
    Mask& mask = known->second;
    if (!fresh) return mask;
    double scale = size / em;
    PangoRectangle ink;
    pango_font_get_glyph_extents(letter.font, letter.glyph, &ink, nullptr);
    // Half of the stroke lies outside the letter's outline; one more pixel leaves room for soft
    // edges.
    double unit = scale / PANGO_SCALE, edge = stroke / 2 + 1;
    mask.left = int(std::floor(ink.x * unit - edge));
    mask.top = int(std::floor(ink.y * unit - edge));
    // 0.75 is the largest shift to the right, three quarters of a pixel.
    mask.width = int(std::ceil((ink.x + ink.width) * unit + edge + 0.75)) - mask.left;
    mask.height = int(std::ceil((ink.y + ink.height) * unit + edge)) - mask.top;
    // A space has no ink. Its empty mask is kept as well, and draw() passes over it.
    if (ink.width <= 0 || ink.height <= 0) {
      mask.width = mask.height = 0;
      return mask;
    }
    // Cairo wants rows of a multiple of four bytes, so a width of 13 takes 16. The copy at the end
    // drops the extra bytes.
    int stride = cairo_format_stride_for_width(CAIRO_FORMAT_A8, mask.width);
    std::vector<std::uint8_t> rows(size_t(stride) * mask.height);
    cairo_surface_t* surface =
        cairo_image_surface_create_for_data(rows.data(), CAIRO_FORMAT_A8, mask.width, mask.height, stride);
    cairo_t* cairo = cairo_create(surface);
    // Set before the scaling, so that the shift counts in pixels of the mask.
    cairo_translate(cairo, part / 4.0 - mask.left, -mask.top);
    cairo_scale(cairo, scale, scale);
    cairo_set_scaled_font(cairo, pango_cairo_font_get_scaled_font(PANGO_CAIRO_FONT(letter.font)));
    cairo_glyph_t glyph{letter.glyph, 0, 0};
    cairo_glyph_path(cairo, &glyph, 1);
    // Keeps the path, which the stroke needs again.
    cairo_fill_preserve(cairo);
    cairo_set_line_join(cairo, CAIRO_LINE_JOIN_ROUND);
    // Cairo scales the line width too, so it is divided by the scale first.
    cairo_set_line_width(cairo, stroke / scale);
    cairo_stroke(cairo);
    cairo_destroy(cairo);
    cairo_surface_destroy(surface);
    mask.cover.resize(size_t(mask.width) * mask.height);
    for (int y = 0; y < mask.height; ++y)
      std::copy_n(&rows[size_t(y) * stride], mask.width, &mask.cover[size_t(y) * mask.width]);
    return mask;
  }

  std::shared_ptr<const Bitmap> draw(const Lines& lines, const TextStyle& style, const std::vector<TextPart>& parts,
                                     double scale) {
    auto map = std::make_shared<Bitmap>();
    map->scale = scale;
    // Only here, before the first print is made: prints point to masks, and clearing later would
    // leave them dangling.
    if (masks.size() > 12000) masks.clear();
    std::vector<Print> prints;
    auto colourOf = [&](const Letter& letter) {
      // The first part that covers a letter wins.
      for (const TextPart& part : parts)
        if (letter.at >= part.from && letter.at < part.to) return part.colour;
      return style.colour;
    };
    auto letters = [&](const Colour* one, double stroke) {
      for (const Letter& letter : lines.letters) {
        // Counts in quarters of a pixel: 10.3 gives 41, which is pixel 10 and part 1. Rounding
        // down keeps the part from 0 to 3 left of zero too: -1 is pixel -1 and part 3. Upwards and
        // downwards, letters stand on whole pixels.
        double x = std::floor(letter.x * scale * 4 + 0.5);
        int whole = int(std::floor(x / 4)), part = int(x) - whole * 4;
        const Mask& mark = mask(letter, lines.size * scale, stroke * scale, part);
        if (mark.width)
          prints.push_back({&mark, whole + mark.left, int(std::floor(letter.y * scale + 0.5)) + mark.top,
                            one ? *one : colourOf(letter)});
      }
    };
    double own = lines.size * rounding;
    // Twice the width, since only the outer half of a stroke shows beyond the letter; it shrinks
    // along with the text. The outlines of all letters come before the letters themselves, or one
    // would cover its neighbour.
    if (style.outline.a && style.outlineWidth > 0)
      letters(&style.outline, own + 2 * style.outlineWidth * lines.size / style.size);
    letters(nullptr, own);
    // A text of nothing but spaces gives a bitmap without pixels.
    if (prints.empty()) return map;
    int left = 1 << 30, top = left, right = -left, bottom = -left;
    for (const Print& print : prints) {
      left = std::min(left, print.x);
      right = std::max(right, print.x + print.mask->width);
      top = std::min(top, print.y);
      bottom = std::max(bottom, print.y + print.mask->height);
    }
    // The place is in units of the canvas again, while width and height stay in pixels.
    map->left = left / scale;
    map->top = top / scale;
    map->width = right - left;
    map->height = bottom - top;
    map->pixels.resize(size_t(map->width) * map->height);
    for (const Print& print : prints) paint(print, *map, left, top);
    return map;
  }

  // (left, top) is the place of the bitmap's first pixel.
  static void paint(const Print& print, Bitmap& map, int left, int top) {
    auto [r, g, b, a] = print.colour;
    for (int y = 0; y < print.mask->height; ++y) {
      const std::uint8_t* from = &print.mask->cover[size_t(y) * print.mask->width];
      std::uint32_t* to = &map.pixels[size_t(print.y - top + y) * map.width + (print.x - left)];
      for (int x = 0; x < print.mask->width; ++x) {
        unsigned cover = from[x] * a / 255u;
        if (!cover) continue;
        auto over = [&](unsigned value, int shift) {
          // Colours are stored already multiplied by their alpha. Red 200 at a cover of 128 on an
          // empty pixel gives red 100 and alpha 128. Adding 127 rounds the division by 255.
          return (value * cover + (to[x] >> shift & 255) * (255 - cover) + 127) / 255 << shift;
        };
        to[x] = over(255, 24) | over(r, 16) | over(g, 8) | over(b, 0);
      }
    }
  }

  static bool isChinese(const std::string& text) {
    // In UTF-8 these first bytes stand for U+3000 to U+9FFF, and the bytes that follow a first one
    // are lower, so they can't be mistaken for it.
    return std::any_of(text.begin(), text.end(), [](char c) { return c >= '\xE3' && c <= '\xE9'; });
  }

  PangoFontMap* map;
  PangoContext* context;
  PangoLayout* layout;
  // For texts without Chinese: otherwise the font makes quotation marks as wide as a Chinese letter.
  PangoAttrList* narrow = pango_attr_list_new();
  std::set<PangoFont*> fonts;  // kept alive, since letters and masks point to them
  std::unordered_map<std::string, Lines> broken;
  std::map<std::tuple<PangoFont*, PangoGlyph, int, int, int>, Mask> masks;
  std::list<std::pair<std::string, std::shared_ptr<const Bitmap>>> kept;  // lately used first
  std::unordered_map<std::string, decltype(kept)::iterator> byKey;
  std::size_t used = 0;
};

Typesetter& typesetter() {
  static Typesetter* one = new Typesetter;  // never destroyed, since worker threads write with it until the end
  return *one;
}

}  // namespace

void drawText(Canvas& canvas, const std::string& text, const TextStyle& style, const std::vector<TextPart>& parts) {
  if (text.empty() || style.size <= 0) return;
  if (text.find(asideFrom) != text.npos) {
    // The asides go behind the caller's parts, so a colour that the caller gave wins inside an
    // aside.
    auto all = parts;
    const std::string words = plain(text, style.colour, all);
    return drawText(canvas, words, style, all);
  }
  std::shared_ptr<const Bitmap> words;
  {
    // Held only while the bitmap is found or drawn. The shared pointer keeps it alive for the
    // canvas, even if another thread pushes it out of the cache.
    std::lock_guard guard(typesetter().lock);
    words = typesetter().bitmap(text, style, parts, canvas.drawnScale());
  }
  canvas.image(words);
}

std::vector<Box> textBoxes(const std::string& text, const TextStyle& style, std::size_t from, std::size_t to) {
  std::vector<Box> boxes;
  if (text.empty() || style.size <= 0) return boxes;
  std::lock_guard guard(typesetter().lock);
  const Lines& lines = typesetter().lines(text, style);
  const double high = lines.size * style.lineHeight;
  for (const Letter& letter : lines.letters) {
    if (letter.at < from || letter.at >= to) continue;
    // A letter on another line opens a new box. Comparing doubles for equality works here, since
    // both come from the same product.
    if (boxes.empty() || boxes.back().y != letter.line * high) boxes.push_back({letter.x, letter.line * high, 0, high});
    Box& box = boxes.back();
    // Taken before x moves to the left, or the right end would move with it.
    const double end = std::max(box.x + box.width, letter.x + letter.width);
    box.x = std::min(box.x, letter.x);
    box.width = end - box.x;
  }
  return boxes;
}

bool hasTypeface() {
  std::lock_guard guard(typesetter().lock);
  return typesetter().own;
}

std::string aside(const std::string& words) { return asideFrom + words + asideTo; }

Box measureText(const std::string& text, const TextStyle& style) {
  if (text.empty() || style.size <= 0) return {};
  // Marks have no width of their own and must go before measuring; the parts found on the way
  // aren't needed, as colours don't change the box.
  if (std::vector<TextPart> parts; text.find(asideFrom) != text.npos)
    return measureText(plain(text, style.colour, parts), style);
  std::lock_guard guard(typesetter().lock);
  return typesetter().lines(text, style).box;
}

}  // namespace stage

#ifdef __SANITIZE_ADDRESS__
// Fontconfig keeps offsets instead of pointers, so the leak checker takes what they lead to for lost.
extern "C" const char* __lsan_default_suppressions() { return "leak:libfontconfig\n"; }
#endif

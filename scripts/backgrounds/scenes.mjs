/** The pictures that callers can put behind themselves, by group and name. The person covers the middle of each. */
import {
  books,
  box,
  chance,
  disc,
  fade,
  glow,
  group,
  picture,
  plant,
  ridge,
  shape,
  times,
  vase,
} from './drawing.mjs'
import {
  bookColours,
  bricks,
  clouds,
  floor,
  floorLamp,
  flowers,
  land,
  lights,
  pane,
  pendant,
  pine,
  print,
  shelf,
  slats,
  sofa,
  tree,
  wall,
} from './parts.mjs'

/**
 * Scenes with shapes of their own. Each entry takes no argument, makes its own `random` from a
 * fixed number and calls `picture` itself, whereas the entries of `composed` receive `random` and
 * give back a bare list. The two share one numbering: "professional" goes on at 03 in `composed`,
 * and "cozy-home" leaves out 03 there because it stands here.
 */
const elaborate = {
  'professional/01-floating-shelf': () => {
    // The number is written here instead of being derived from the scene's name, so this scene can
    // be renamed without changing it. Only the books and the plants draw from `random`; the rest
    // has fixed places.
    const random = chance(11)
    // `y` is the top edge of the board, and whatever stands on it is given the same number: the
    // upper books and the hanging plant take 236, the lower books and the vase 452. The framed
    // picture starts at 322 and is 130 high, so it ends at 452 too. Move a board and its things
    // must move with it.
    const board = (x, y, width) =>
      group(
        'filter="url(#shadow)"',
        box(x, y, width, 20, '#b98a5a', 'filter="url(#wood)"'),
        box(x, y, width, 2, '#f2d7ae', 'opacity=".6"'),
      )
    // Later pieces cover earlier ones, so the wall and its daylight come first and the two large
    // glows last. The fade named "wall" has to be in the same picture as the box that fills itself
    // with it; the fireplace scene uses the same id for other colours, so such ids hold for one
    // picture alone.
    return picture([
      fade('wall', ['#e9e3d9', '#d8cfc1'], true),
      box(0, 0, 1280, 720, 'url(#wall)', 'filter="url(#plaster)"'),
      // Daylight through a window on the left, broken by its bars.
      group(
        'filter="url(#blur14)" opacity=".5" transform="skewY(12)"',
        ...[0, 1, 2].map((i) => box(90 + i * 190, -60, 165, 250, '#fffaf0')),
        ...[0, 1, 2].map((i) => box(90 + i * 190, 212, 165, 240, '#fffaf0')),
      ),
      board(850, 236, 380),
      group('filter="url(#shadow)"', books(random, 872, 236, 190, 112, bookColours)),
      plant(random, 1150, 236, 62, { pot: '#efe9df', hanging: true }),
      board(850, 452, 380),
      group(
        'filter="url(#shadow)"',
        box(880, 322, 104, 130, '#2f2c28'),
        box(888, 330, 88, 114, '#f4efe6'),
        disc(932, 376, 24, 24, '#cf8a5b'),
        shape('M900 432q32-44 64 0z', '#5b7566'),
      ),
      vase(1040, 452, 1.1, '#8fa39a'),
      group('filter="url(#shadow)"', books(random, 1098, 452, 112, 100, bookColours)),
      plant(random, 92, 740, 150, { pot: '#b7a48b' }),
      glow(0, 0, 900, '#fff6e0', 0.35),
      glow(1280, 720, 620, '#3b2c1c', 0.3),
    ])
  },

  'professional/02-bookshelf-wall': () => {
    // Used up bay by bay, from left to right and from top to bottom: first the pick of what stands
    // in a bay, then the colours and books of that pick.
    const random = chance(5)
    // The size of a bay includes the wood beside it. Five columns of 248 from x 20 and four rows
    // of 178 from y -14 fill the 1280 by 720 picture; other numbers of columns or rows need other
    // sizes to do so.
    const [columns, rows, width, height] = [5, 4, 248, 178]
    // Draws one compartment with its back, its things and its light. The caller turns a running
    // index into column and row: index 7 becomes column 2, row 1. The wood around it isn't drawn
    // here but afterwards, over all the bays.
    const bay = (column, row) => {
      // Column 2, row 1 starts at x 516 and y 164. The upright to its left covers 500 to 517 and
      // the board above it 148 to 165, so the wood laps over the bay by 1 and no gap shows between
      // them.
      const [x, y] = [20 + column * width, -14 + row * height]
      // Where the things stand: the lower edge of the back panel, which is also the top of the
      // next board. For row 1 that is 164 + 178 - 16 = 326, and the board below starts at -30 + 2
      // * 178 = 326. Inside `bay` this number hides the imported function `floor`.
      const floor = y + height - 16
      // Twenty bays put a fade each into one picture, and an id may stand there only once, so
      // column and row are both part of it: "bay-2-1" is the third bay of the second row.
      const id = `bay-${column}-${row}`
      // A function, like the two below, so that only the kind that is picked gets drawn and takes
      // numbers from `random`. The books get 214 of the 232 between the uprights, starting 8 from
      // the left, which leaves 10 free on the right.
      const full = () => books(random, x + 8, floor, width - 34, 134, bookColours)
      // The books end at x + 140 and the bay at x + 232; the plant stands at x + 186, the middle
      // of what is left. A wider row of books would need the plant moved as well.
      const withPlant = () =>
        books(random, x + 8, floor, 132, 128, bookColours) +
        plant(random, x + 186, floor, 34, { pot: '#d9cfc0' })
      // The mirror image of the plant's bay: the vase stands at x + 44, the middle of the 88
      // before the books start. Its colour is picked before the books are drawn, since the left
      // side of the `+` runs first.
      const withVase = () =>
        vase(x + 44, floor, 1, random.pick(['#8fa39a', '#c98d5e', '#d8cdbd'])) +
        books(random, x + 88, floor, 132, 134, bookColours)
      // `full` stands here three times among five entries, so that it has more chances to be
      // picked than the plant and the vase together. To change the mixture, repeat or remove
      // entries. They must stay functions, because the pick is called.
      const things = [full, full, full, withPlant, withVase]
      // The order makes the depth: the back panel, the things before it, the warm light over both,
      // and last the dark strip along the top, as if the board above threw it. The light sits at x
      // + 116, half of the 232 that the panel is wide. The group needs no attributes, hence the
      // empty string.
      return group(
        '',
        fade(id, ['#6b5138', '#37281b']),
        box(x, y, width - 16, height - 16, `url(#${id})`),
        random.pick(things)(),
        glow(x + width / 2 - 8, y + 4, 120, '#ffdfa6', 0.55, 'style="mix-blend-mode:soft-light"'),
        box(x, y, width - 16, 22, '#000', 'opacity=".3" filter="url(#blur8)"'),
      )
    }
    // All the bays come before the wood, so that boards and uprights cover their edges. There is
    // one board more than rows and one upright more than columns, to close the case on both ends:
    // the last upright starts at 4 + 5 * 248 = 1244, where the last bay ends.
    return picture(
      [
        box(0, 0, 1280, 720, '#7d5b3c'),
        times(columns * rows, (i) => bay(i % columns, Math.floor(i / columns))),
        ...Array.from({ length: rows + 1 }, (_, row) =>
          box(0, -30 + row * height, 1280, 17, '#8f6944', 'filter="url(#wood)"'),
        ),
        ...Array.from({ length: columns + 1 }, (_, column) =>
          box(4 + column * width, 0, 17, 720, '#8a6440', 'filter="url(#upright-wood)"'),
        ),
        glow(640, 250, 900, '#ffe2b0', 0.22),
        glow(0, 720, 520, '#140c05', 0.5),
        glow(1280, 720, 520, '#140c05', 0.5),
      ],
      1.8,
    )
  },

  'cozy-home/03-fireplace': () => {
    // Gives the stones their colours and later the plant its shape. The flames, the logs and the
    // candles don't draw from it: their sizes are written out below.
    const random = chance(21)
    // Nine rows of nine stones make a sheet larger than the chimney, from x 708 to 1293 and from y
    // 232 to 733. The clip named "chimney" cuts it to 736 to 1224 further down, so stones can
    // stick out here without harm to the outline.
    const stones = times(9, (row) =>
      times(9, (column) => {
        // Odd rows move left by 30, about half a stone, so that the upright joints don't line up:
        // row 1 starts at x 708, row 0 at 738. The shifted rows thus begin outside the chimney and
        // leave no hole at its left edge.
        const [x, y] = [738 + column * 62 - (row % 2) * 30, 232 + row * 56]
        // A stone is 59 by 53 in a grid of 62 by 56, so 3 remain on each side for the joints,
        // where the dark box behind the stones shows through. The rough filter isn't set here but
        // once, on the group that holds all the stones.
        return box(
          x,
          y,
          59,
          53,
          random.pick(['#8d8177', '#7b7068', '#9a8d80', '#6f655e', '#857566']),
          'rx="7"',
        )
      }),
    )
    // Stands on y 640 and has its tip `height` above it. All other measures are shares of
    // `height`, so a taller flame is wider too. The base runs from x - 0.26 to x + 0.12 heights,
    // left of `x` for the greater part. The tallest one, 215, ends at y 425, still under the arch
    // of the opening, whose top is at 390.
    const flame = (x, height, colour) =>
      shape(
        `M${x - height * 0.26} 640q${-height * 0.12} ${-height * 0.42} ${height * 0.2} ${-height}q${height * 0.06} ${height * 0.38} ${height * 0.24} ${height * 0.52}q${height * 0.12} ${height * 0.26} ${-height * 0.06} ${height * 0.48}z`,
        colour,
      )
    // The fire is built from back to front: the dark opening, large orange flames, smaller yellow
    // ones, the pale cores, and then the logs, which cover the feet of the flames. Heights are
    // matched to places by index, so a place added without a height would put NaN into its path.
    // The mantel comes later, and the candles on it end at its top edge, y 196: the one of 62
    // starts at 134.
    return picture(
      [
        fade('wall', ['#5d4a3c', '#3d2e25']),
        box(0, 0, 1280, 720, 'url(#wall)', 'filter="url(#plaster)"'),
        // A window into the blue evening.
        group(
          'filter="url(#shadow)"',
          box(70, 70, 300, 360, '#e4d6c2'),
          fade('dusk', ['#22324f', '#5d6f8f', '#c79a86']),
          box(84, 84, 272, 332, 'url(#dusk)'),
        ),
        shape('M84 416v-70l30-44 24 40 34-66 30 70 26-36 34 60 28-50 32 54 34-40v82z', '#1b2638'),
        box(214, 84, 12, 332, '#e4d6c2'),
        box(84, 240, 272, 10, '#e4d6c2'),
        ...[20, 352].map(
          (x) =>
            shape(`M${x} 40h78q-10 220 6 460h-92q14-240 8-460z`, '#8c5a44') +
            box(x, 40, 84, 460, 'url(#round)', 'opacity=".55"'),
        ),
        // The fireplace.
        group(
          'filter="url(#shadow)"',
          box(730, 220, 500, 500, '#4c443e'),
          `<clipPath id="chimney">${box(736, 226, 488, 500, '')}</clipPath>`,
          group('clip-path="url(#chimney)" filter="url(#stone)"', stones),
        ),
        shape('M820 720V480q0-90 160-90t160 90v240z', '#120b08'),
        glow(980, 640, 200, '#ff7a1c', 0.95),
        group(
          'filter="url(#blur5)"',
          ...[880, 930, 985, 1040, 1090].map((x, i) =>
            flame(x - 12, [120, 170, 215, 160, 110][i], '#ff6a13'),
          ),
        ),
        group(
          'filter="url(#blur3)"',
          ...[910, 960, 1005, 1055].map((x, i) => flame(x - 8, [90, 130, 140, 90][i], '#ffb02e')),
        ),
        group(
          'filter="url(#blur3)"',
          ...[945, 990, 1020].map((x, i) => flame(x - 6, [56, 84, 60][i], '#fff0b0')),
        ),
        ...[-7, 6, -1].map((turn, i) =>
          box(
            848,
            626 + i * 17,
            264,
            30,
            ['#2a1610', '#351c12', '#24120c'][i],
            `rx="15" transform="rotate(${turn} 980 645)"`,
          ),
        ),
        glow(980, 690, 130, '#ff5a10', 0.5),
        group(
          'filter="url(#shadow)"',
          box(700, 196, 560, 34, '#7a4f2e', 'filter="url(#wood)"'),
          box(700, 196, 560, 3, '#d9a066', 'opacity=".7"'),
        ),
        // On the mantel.
        group(
          'filter="url(#shadow)"',
          box(905, 52, 150, 144, '#b98c4a'),
          box(917, 64, 126, 120, '#d9cdb6'),
          shape('M917 184v-40l34-30 30 24 28-34 34 40v40z', '#6d7f78'),
          disc(1010, 92, 11, 11, '#c9714b'),
        ),
        ...[
          [770, 62],
          [806, 92],
          [1150, 78],
        ].map(
          ([x, height]) =>
            box(x, 196 - height, 20, height, '#efe3cd', 'rx="3"') +
            glow(x + 10, 184 - height, 60, '#ffcf7a', 0.8) +
            disc(x + 10, 186 - height, 4, 9, '#fff2c4'),
        ),
        plant(random, 1210, 196, 44, { pot: '#6d4a38', hanging: true }),
        glow(980, 600, 760, '#ff8a35', 0.34, 'style="mix-blend-mode:screen"'),
        glow(0, 720, 640, '#0c0705', 0.6),
      ],
      1.8,
    )
  },

  'nature/01-misty-mountain': () => {
    // Used in the order of the list below: for the ranges and their mist from far to near, then
    // for the heights of the twelve pines, and last for the ground in front.
    const random = chance(8)
    // One range for each colour, from the pale far one to the dark near one. The index also sets
    // how low a range lies, how rough its ridge is and which id its fade has, so a seventh colour
    // would add a range at 714, almost below the picture.
    const layers = ['#b9c3cf', '#9fb0bf', '#8399a9', '#647e8d', '#466270', '#2c4650']
    // Hides the imported `pine` within this scene. This one is slimmer, has nine tiers instead of
    // eight and one fixed colour, so it takes no fourth argument. Its tiers go into a single path,
    // as they do there.
    const pine = (x, y, height) =>
      shape(
        times(9, (i) => {
          // For a pine of 200 on y 740 the first tier has its `top` at 540 and reaches 7 to either
          // side; the last, with i = 8, has 700 and 40.6. The division by 10 for nine tiers keeps
          // the lowest one above the foot.
          const [top, half] = [y - height + (height * i) / 10, height * (0.035 + 0.021 * i)]
          // A triangle with its tip above `top` and its base below. With a height of 200 the first
          // tier runs from 528 to 566 and the second starts at 548, so they overlap by 18. The
          // lowest base ends 0.07 of the height above `y`.
          return `M${x} ${top - height * 0.06}L${x + half} ${top + height * 0.13}H${x - half}z`
        }),
        '#17303a',
      )
    // The sun comes before the ranges, so that they can cover its lower part. The pines leave the
    // stretch from x 250 to 1010 free for the person. Their lowest branches end a little above y
    // 740, and the dark ground is painted last to hide that end.
    return picture(
      [
        fade('sky', ['#8fa9c4', '#d5d8dc', '#f6dfc4', '#f3d3b4']),
        box(0, 0, 1280, 720, 'url(#sky)'),
        glow(900, 250, 520, '#fff0d0', 0.95),
        disc(900, 250, 34, 34, '#fffaf0', 'filter="url(#blur3)"'),
        ...layers.map((colour, i) => {
          // The ranges step down by 74, from 270 for the farthest to 640 for the nearest. Since
          // they are painted in that order, a nearer range covers the foot of the one behind it,
          // and also part of its mist: the first mist lies at 375, the second range starts from
          // 344.
          const height = 270 + i * 74
          // Three strings joined into one piece of the list: the fade, the range filled with it,
          // and its mist. The fade has to carry the index in its id, because six of them stand in
          // this picture. The range's own colour is named twice and the pale one once, which
          // leaves the haze to its end. The three patches of mist get places and widths of their
          // own.
          return (
            fade(`hill${i}`, [colour, colour, '#e9e4de']) +
            shape(ridge(random, height, 62 - i * 6), `url(#hill${i})`) +
            group(
              'filter="url(#blur30)" opacity=".55"',
              ...[0, 1, 2].map(() =>
                disc(random.between(0, 1280), height + 105, random.between(220, 420), 26, '#f4efe8'),
              ),
            )
          )
        }),
        ...[14, 52, 96, 140, 196, 250, 1010, 1066, 1110, 1164, 1206, 1252].map((x) =>
          pine(x, 740, random.between(150, 330)),
        ),
        shape(ridge(random, 692, 12), '#12262e'),
      ],
      1,
    )
  },

  'stylized/10-cherry-blossom-path': () => {
    // The local `tree` takes its numbers from here without being handed `random`. The far ridge
    // draws first, then the trees from far to near, the left before the right, and then the
    // petals.
    const random = chance(14)
    // Shared by the crowns, the petals on the ground and the petals in the air. In the crowns
    // every colour is a layer of its own, over a darker one that stands first, so one more colour
    // here means 46 more leaves for each tree and not just another shade.
    const pinks = ['#f7b8cc', '#fbd0dd', '#f29db9', '#ffe4ec', '#e986a8']
    // Hides the imported `tree` within this scene: it has a shadow on the grass, a bent trunk and
    // fuller crown. A crown is six layers of 46 leaves, 276 in all. All its measures are shares of
    // `size`, and `ground` is the height at which the trunk stands.
    const tree = (x, ground, size) =>
      group(
        '',
        disc(x, ground, size * 0.5, size * 0.07, '#3f7a4a', 'opacity=".45" filter="url(#blur5)"'),
        shape(
          `M${x - size * 0.07} ${ground}q${size * 0.05} ${-size * 0.5} ${-size * 0.12} ${-size * 0.9}l${size * 0.07} 0q${size * 0.08} ${size * 0.3} ${size * 0.1} ${size * 0.36}q${size * 0.06} ${-size * 0.24} ${size * 0.2} ${-size * 0.42}l${size * 0.05} ${size * 0.04}q${-size * 0.16} ${size * 0.4} ${-size * 0.16} ${size * 0.92}z`,
          '#5a3b40',
        ),
        ...['#d9749a', ...pinks].map((colour, layer) =>
          times(46, () => {
            // A direction of about a full turn and a distance from 0 to 1. The square root keeps
            // the leaves evenly spread: a draw of 0.25 becomes 0.5, so a quarter of them falls
            // into the inner half of the radius, which is a quarter of the area. Without it the
            // middle would be crowded.
            const [turn, far] = [random.between(0, 6.28), Math.sqrt(random.between(0, 1))]
            // Upper layers have smaller leaves, so the layers below still show between them. For a
            // size of 200 the radius lies between 10 and 26 in the first layer, and in the sixth,
            // at half of that, between 5 and 13.
            const r = size * random.between(0.05, 0.13) * (1 - layer * 0.1)
            // The crown is an ellipse with its centre 1.12 sizes above the ground, wider than it
            // is high, and each layer lies a little higher. A tree of 200 on y 500 has its first
            // layer centred at 276 and its sixth at 256. `toFixed` gives strings, so the sums must
            // be finished before it; it also keeps the markup of these thousands of leaves short.
            return disc(
              (x + Math.cos(turn) * far * size * 0.62).toFixed(1),
              (ground - size * 1.12 + Math.sin(turn) * far * size * 0.42 - layer * size * 0.02).toFixed(1),
              r.toFixed(1),
              (r * 0.85).toFixed(1),
              colour,
              'opacity=".85"',
            )
          }),
        ),
      )
    // How near each pair of trees is, from far to near. The list must keep rising, because the
    // pairs are painted in this order and a nearer tree has to cover a farther one. The steps grow
    // too, from 0.06 to 0.31, which makes the avenue seem to run into the distance.
    const row = [0.16, 0.22, 0.31, 0.44, 0.64, 0.95]
    // The grass and the path both begin at y 410, the path only 36 wide there and 696 wide at the
    // lower edge. The trees come after them so that their shadows fall on the grass, and the
    // petals after the trees so that they lie in front of the trunks.
    return picture(
      [
        fade('sky', ['#8ecbe8', '#cfeaf2', '#fdeef0']),
        box(0, 0, 1280, 720, 'url(#sky)'),
        ...[
          [210, 110],
          [960, 80],
          [640, 170],
        ].map(([x, y]) =>
          group(
            'filter="url(#blur8)" opacity=".85"',
            ...[0, 1, 2, 3].map((i) => disc(x + i * 46, y - (i % 2) * 16, 60, 24, '#fff')),
          ),
        ),
        shape(ridge(random, 372, 26, 4), '#a9c6cf'),
        fade('grass', ['#a9cf8a', '#6fa863']),
        box(0, 410, 1280, 310, 'url(#grass)'),
        fade('path', ['#f6e3d6', '#dcbfae']),
        shape('M622 410h36q60 120 330 310H292q270-190 330-310z', 'url(#path)'),
        ...row.map((near) => {
          // The farthest pair, at 0.16, stands on y 452 and the nearest, at 0.95, on y 689. Both
          // are below 410, where the grass begins, so no trunk stands in the sky.
          const ground = 404 + near * 300
          // The distance from the middle of the picture, growing with nearness as the path widens:
          // about 130 for the farthest pair and 572 for the nearest, whose trunks thus stand at x
          // 68 and 1212.
          const away = 40 + near * 560
          // A pair mirrors its places around x 640 and shares one size, from about 143 in the
          // distance to about 404 in front. The crowns still differ, since each call draws its own
          // leaves.
          return tree(640 - away, ground, 90 + near * 330) + tree(640 + away, ground, 90 + near * 330)
        }),
        times(240, () => {
          // Drawn once and kept, because both the place and the size of a petal depend on it. The
          // range starts a little below the edge of the grass at 410.
          const y = random.between(430, 715)
          // Petals grow towards the viewer, from 2.7 by 1.3 at y 430 to 4.5 by 2.2 at y 715. They
          // fall across the whole width, on grass and path alike.
          return disc(
            random.between(0, 1280).toFixed(0),
            y.toFixed(0),
            (y / 160).toFixed(1),
            (y / 330).toFixed(1),
            random.pick(pinks),
            'opacity=".9"',
          )
        }),
        times(50, () =>
          disc(
            random.between(0, 1280).toFixed(0),
            random.between(60, 430).toFixed(0),
            5,
            3,
            random.pick(pinks),
            `transform="rotate(${random.between(-20, 20).toFixed(0)})"`,
          ),
        ),
        glow(640, 330, 520, '#fff6e8', 0.6),
      ],
      0.8,
    )
  },
}

/** The others are put together from whole pieces. */
const composed = {
  'professional/03-scandinavian-wall': (r) => [
    wall(['#f1eee8', '#dfdad0']),
    print(70, 110, 170, 230),
    print(268, 150, 120, 160, ['#faf6ee', '#d7b98e', '#c5cfc9', '#93a59d'], '#d9b98f'),
    shelf(r, 880, 300, 330, { wood: '#d9b98f' }),
    plant(r, 1130, 720, 170, { pot: '#f7f3ec' }),
    floorLamp(120, 720, 330, '#fbf3e2'),
  ],
  'professional/04-open-plan-office': (r) => [
    wall(['#dfe5ea', '#c5ced6']),
    pane(r, 40, 70, 520, 330, { view: 'city', sky: ['#b9d5ea', '#eef3f4'], frame: '#59636d', bars: 4 }),
    pane(r, 740, 70, 500, 330, { view: 'city', sky: ['#b9d5ea', '#eef3f4'], frame: '#59636d', bars: 4 }),
    floor(560, '#b7a58f'),
    ...[60, 900].map((x) =>
      group(
        'filter="url(#shadow)"',
        box(x, 510, 320, 18, '#e9e4da'),
        box(x + 90, 400, 150, 92, '#2b323a', 'rx="6"'),
        box(x + 158, 490, 14, 22, '#2b323a'),
      ),
    ),
    ...[220, 1060].map((x) => pendant(x, 90, '#3a444d')),
    plant(r, 640, 720, 120),
  ],
  'professional/05-color-bookcase': (r) => [
    wall(['#2f4858', '#223642']),
    ...[150, 300, 450, 600].flatMap((y, i) => [
      group(
        'filter="url(#shadow)"',
        books(
          r,
          30,
          y,
          330,
          120,
          [
            ['#c2423f', '#d9655a'],
            ['#e39a3c', '#efbb5d'],
            ['#3f8f6d', '#6bb38c'],
            ['#3f6fb0', '#6f97cf'],
          ][i],
        ),
      ),
      group(
        'filter="url(#shadow)"',
        books(
          r,
          920,
          y,
          330,
          120,
          [
            ['#3f6fb0', '#6f97cf'],
            ['#7c559c', '#a17fbd'],
            ['#c2423f', '#d9655a'],
            ['#e39a3c', '#efbb5d'],
          ][i],
        ),
      ),
      box(10, y, 370, 14, '#e9dfcf'),
      box(900, y, 370, 14, '#e9dfcf'),
    ]),
    glow(640, 200, 500, '#fff1d6', 0.3),
  ],
  'professional/06-gray-wall-canvas': (r) => [
    wall(['#a7acb0', '#888e93']),
    print(60, 90, 300, 380, ['#e9e4da', '#c9793f', '#50677a', '#2f3f4c'], '#d8d2c6'),
    floorLamp(1130, 720, 420),
    plant(r, 960, 720, 120, { pot: '#4c5358' }),
  ],
  'professional/07-wood-panel-fig': (r) => [
    slats('#a8744a'),
    plant(r, 150, 730, 230, { pot: '#efe7da', leaves: ['#3d5f3c', '#557c4c', '#2f4b30'] }),
    pendant(1090, 190, '#e9dcc0', 1.3),
    shelf(r, 900, 520, 330, { wood: '#5b3a23' }),
  ],
  'professional/08-white-brick-prints': (r) => [
    bricks(r, ['#cfcac3', '#f1eee9', '#e8e4de', '#f6f4f0']),
    print(70, 80, 180, 240),
    print(280, 120, 130, 170, ['#f7efe2', '#3f6f8f', '#d8a58c', '#a85f4a']),
    print(980, 90, 210, 280, ['#f1ede4', '#d9a441', '#7d95a0', '#3f5663']),
    floor(610, '#a98058'),
    plant(r, 1150, 710, 120),
  ],
  'professional/09-designer-studio': (r) => [
    wall(['#ece5dc', '#d6cabc']),
    ...['#e06f5a', '#f0b354', '#5d9e8b', '#4a6fa5', '#2f3440', '#e9d9c5'].map((colour, i) =>
      box(70 + (i % 3) * 96, 100 + Math.floor(i / 3) * 96, 84, 84, colour, 'filter="url(#shadow)"'),
    ),
    print(990, 90, 200, 260, ['#f7f1e6', '#e06f5a', '#f0b354', '#5d9e8b']),
    box(0, 560, 400, 20, '#d8b58a', 'filter="url(#wood)"'),
    box(900, 560, 380, 20, '#d8b58a', 'filter="url(#wood)"'),
    vase(1010, 560, 1.1, '#e06f5a'),
    plant(r, 1150, 560, 80),
    pendant(200, 30, '#f0b354'),
  ],
  'professional/10-glass-meeting-room': (r) => [
    wall(['#c9d6dc', '#9fb2bc']),
    ...[0, 320, 640, 960].map((x, i) =>
      pane(r, x + 16, 40, 288, 560, {
        view: 'city',
        sky: ['#a5c8df', '#e4eef2'],
        frame: '#38454e',
        bars: 1,
        i,
      }),
    ),
    floor(610, '#8a939a', 'plaster'),
    group(
      'filter="url(#shadow)"',
      box(-40, 560, 400, 26, '#6b4b33', 'filter="url(#wood)"'),
      box(930, 560, 400, 26, '#6b4b33', 'filter="url(#wood)"'),
    ),
    ...[140, 1120].map((x) => pendant(x, 60, '#20282e')),
  ],
  'professional/11-walnut-shelving': (r) => [
    wall(['#d8cdbf', '#bfb09e']),
    ...[180, 330, 480, 630].flatMap((y) => [
      shelf(r, 20, y, 380, { wood: '#6a4228' }),
      shelf(r, 880, y, 380, { wood: '#6a4228' }),
    ]),
    glow(640, 120, 460, '#ffe9c4', 0.4),
  ],
  'professional/12-coworking-lounge': () => [
    wall(['#48665c', '#314a42']),
    floor(590, '#b08a60'),
    sofa(30, 430, 330, '#d2704f', ['#efe6d8', '#3f5c70']),
    sofa(930, 430, 320, '#3f5c70', ['#e3a85a', '#efe6d8']),
    ...[120, 300, 980, 1160].map((x, i) => pendant(x, 60 + (i % 2) * 60, '#e0b063', 0.8)),
    print(980, 210, 190, 150),
  ],
  'professional/13-terrazzo-reception': (r) => [
    wall(['#efe6df', '#dccfc5']),
    times(420, () =>
      disc(
        r.between(0, 1280),
        r.between(0, 420),
        r.between(3, 10),
        r.between(3, 8),
        r.pick(['#d98d73', '#8fa9a0', '#c9b48f', '#6f7f8a', '#e9c9b8']),
        'opacity=".8"',
      ),
    ),
    group(
      'filter="url(#shadow)"',
      box(-20, 470, 420, 260, '#c98d72', 'rx="40"'),
      box(920, 470, 400, 260, '#c98d72', 'rx="40"'),
    ),
    vase(160, 470, 1.4, '#f4efe6'),
    plant(r, 1080, 470, 110, { pot: '#f4efe6' }),
    pendant(250, 70, '#f4efe6', 1.2),
  ],
  'professional/14-architecture-studio': (r) => [
    wall(['#e3e1dc', '#c9c6bf']),
    ...[70, 1000].map((x) =>
      group(
        'filter="url(#shadow)"',
        box(x, 80, 210, 290, '#2d4a66'),
        times(9, (i) => box(x + 18, 104 + i * 28, r.between(60, 170), 2, '#dbe7f2')),
        box(x + 60, 150, 90, 110, 'none', 'stroke="#dbe7f2" stroke-width="2"'),
      ),
    ),
    box(0, 540, 420, 18, '#d8b58a', 'filter="url(#wood)"'),
    box(880, 540, 400, 18, '#d8b58a', 'filter="url(#wood)"'),
    ...[60, 120, 190, 950, 1040, 1110].map((x, i) =>
      box(
        x,
        540 - 50 - (i % 3) * 42,
        56,
        50 + (i % 3) * 42,
        ['#f7f4ee', '#e6ded1', '#d9cfbf'][i % 3],
        'filter="url(#shadow)"',
      ),
    ),
    pendant(1180, 150, '#2b2f33'),
  ],
  'professional/15-japanese-office-nook': (r) => [
    wall(['#e8dcc4', '#d3c3a5']),
    ...[30, 950].map((x) =>
      group(
        'filter="url(#shadow)"',
        box(x, 40, 300, 520, '#fbf6e9'),
        ...[0, 100, 200, 294].map((at) => box(x + at, 40, 6, 520, '#5b4029')),
        ...[40, 170, 300, 430, 554].map((y) => box(x, y, 300, 6, '#5b4029')),
      ),
    ),
    floor(600, '#b59a63'),
    plant(r, 400, 690, 90, { pot: '#3b3a36' }),
    vase(1180, 700, 1.2, '#44525a'),
    glow(180, 260, 360, '#fff6dd', 0.7),
  ],
  'professional/16-law-firm-dark-wood': (r) => [
    slats('#5a351f', 160),
    ...[190, 350, 510, 670].flatMap((y) =>
      [20, 900].flatMap((x) => [
        group(
          'filter="url(#shadow)"',
          books(r, x, y, 350, 122, ['#5c2420', '#6f3a24', '#2c3b33', '#a8824a', '#3a2a24']),
        ),
        box(x - 10, y, 380, 16, '#40220f', 'filter="url(#wood)"'),
      ]),
    ),
    glow(640, 150, 520, '#ffd591', 0.35),
  ],
  'professional/17-startup-brick-wall': (r) => [
    bricks(r, ['#8d5a47', '#a8624a', '#b56f54', '#9a5440', '#ad6b55']),
    ...[110, 240, 1040, 1170].map((x, i) => pendant(x, 80 + (i % 2) * 70, '#22201e', 0.9)),
    shelf(r, 40, 430, 330, { wood: '#7a5335' }),
    floor(620, '#5c4636'),
    plant(r, 1120, 710, 150, { pot: '#2e2c2a' }),
  ],
  'professional/18-university-office': (r) => [
    wall(['#cfd3bf', '#b2b79e']),
    ...[170, 320, 470].map((y) => shelf(r, 20, y, 360, { wood: '#8a5f3d', tall: 118 })),
    pane(r, 940, 90, 270, 330, { view: 'trees' }),
    box(880, 560, 420, 22, '#7a5335', 'filter="url(#wood)"'),
    group('filter="url(#shadow)"', books(r, 930, 560, 150, 90, bookColours)),
    floorLamp(1190, 560, 90, '#3d6b52'),
  ],
  'professional/19-clinic-office-wall': (r) => [
    wall(['#e9f2f1', '#cfe0de']),
    box(0, 470, 1280, 250, '#a9cbc6'),
    box(0, 462, 1280, 10, '#fff'),
    print(90, 110, 200, 260, ['#fbfdfc', '#7fb8ae', '#b9d9d4', '#5f9a91'], '#fff'),
    print(1010, 130, 160, 210, ['#fbfdfc', '#e6a58c', '#cfe0de', '#7fb8ae'], '#fff'),
    plant(r, 1130, 710, 150, { pot: '#fff' }),
  ],
  'professional/20-penthouse-dusk': (r) => [
    wall(['#2c2b38', '#1f1e29'], ''),
    ...[20, 660].map((x) =>
      pane(r, x, 40, 600, 480, {
        view: 'city',
        sky: ['#2b3566', '#8d5f8c', '#f0a071'],
        frame: '#17161f',
        bars: 3,
      }),
    ),
    floor(580, '#4b3a33'),
    sofa(20, 470, 320, '#5a5566', ['#c98d5e', '#8f8aa0']),
    floorLamp(1170, 700, 330),
  ],
  'cozy-home/01-armchair-corner': (r) => [
    wall(['#d8b8a0', '#bf997e']),
    floor(590, '#8d6240'),
    sofa(900, 420, 240, '#4f6f5c', ['#e9dcc0']),
    floorLamp(1200, 700, 430),
    print(80, 110, 180, 230, ['#f4ead9', '#b8593f', '#d9a05b', '#6f7f5c']),
    plant(r, 190, 710, 170),
  ],
  'cozy-home/02-reading-nook': (r) => [
    wall(['#3f5560', '#2f414a']),
    pane(r, 930, 80, 280, 330, { view: 'trees', sky: ['#f0dcb8', '#f7efdc'] }),
    ...[190, 340, 490, 640].map((y) => shelf(r, 20, y, 360, { wood: '#a9794b' })),
    sofa(900, 500, 340, '#c98a5a', ['#efe6d8', '#6b8a7a']),
    lights(r, 30),
  ],
  'cozy-home/04-attic-reading-corner': (r) => [
    wall(['#e3d3bd', '#cbb698']),
    shape('M0 0h520L0 460z', '#b98f65', 'filter="url(#wood)"'),
    shape('M1280 0H760l520 460z', '#b98f65', 'filter="url(#wood)"'),
    pane(r, 530, 50, 220, 190, { view: 'hills' }),
    sofa(30, 500, 300, '#8a5f57', ['#e6c08a', '#d9d3c6']),
    shelf(r, 930, 600, 320),
    lights(r, 250, 70),
  ],
  'cozy-home/05-cabin-kitchen-nook': (r) => [
    box(0, 0, 1280, 720, '#5d3a20'),
    times(9, (i) => box(0, i * 82, 1280, 78, '#a06b40', 'filter="url(#wood)"')),
    pane(r, 60, 90, 290, 250, { view: 'snow', sky: ['#9fb8cd', '#dfe8ef'] }),
    ...[0, 1, 2, 3].map((i) =>
      group(
        'filter="url(#shadow)"',
        box(930 + i * 76, 200 - (i % 2) * 6, 3, 40, '#2b2622'),
        disc(931 + i * 76, 270, 28, 34, ['#b5533c', '#3d5a52', '#d9a05b', '#51443c'][i]),
      ),
    ),
    box(900, 190, 360, 12, '#4d3220'),
    box(880, 540, 420, 24, '#6b4226', 'filter="url(#wood)"'),
    vase(980, 540, 1, '#e9dcc0'),
    plant(r, 1160, 540, 70),
    glow(640, 60, 520, '#ffd08a', 0.45),
  ],
  'cozy-home/06-window-seat-snow': (r) => [
    wall(['#d6dde0', '#b8c3c8']),
    pane(r, 40, 60, 380, 400, { view: 'snow', sky: ['#8ea5bd', '#dbe5ec'] }),
    pane(r, 860, 60, 380, 400, { view: 'snow', sky: ['#8ea5bd', '#dbe5ec'] }),
    box(0, 520, 1280, 200, '#efe9df'),
    ...[40, 170, 960, 1090].map((x, i) =>
      box(x, 440, 110, 96, ['#b5533c', '#e9d8b8', '#4f6f7f', '#d9a05b'][i], 'rx="20" filter="url(#shadow)"'),
    ),
    lights(r, 20, 40),
  ],
  'cozy-home/07-home-theater-corner': () => [
    wall(['#2b2530', '#1d1922']),
    group(
      'filter="url(#shadow)"',
      box(40, 130, 360, 210, '#0d0c10', 'rx="6"'),
      fade('screen', ['#3f6f9f', '#b56f8f']),
      box(50, 140, 340, 190, 'url(#screen)'),
    ),
    glow(220, 240, 380, '#6f9fd9', 0.45),
    sofa(900, 470, 340, '#5d3f4f', ['#c98d5e', '#4f5f7f']),
    floorLamp(1210, 450, 260, '#c98d5e'),
    print(960, 130, 130, 180, ['#e9d8b8', '#b5533c', '#2f3f4f', '#1f2a36']),
  ],
  'cozy-home/08-breakfast-nook': (r) => [
    wall(['#f6e7c4', '#e6cf9f']),
    pane(r, 60, 80, 320, 300, { view: 'trees', sky: ['#bfe0ef', '#fbf5e2'], frame: '#fff' }),
    pane(r, 900, 80, 320, 300, { view: 'trees', sky: ['#bfe0ef', '#fbf5e2'], frame: '#fff' }),
    box(0, 560, 1280, 24, '#c99a68', 'filter="url(#wood)"'),
    box(0, 584, 1280, 136, '#eee3cd'),
    vase(210, 560, 1, '#7fa8b8'),
    disc(1050, 552, 70, 12, '#fff'),
    ...['#d9553f', '#e8a13a', '#8fae4c'].map((colour, i) => disc(1015 + i * 36, 526, 20, 20, colour)),
    pendant(640, 20, '#e8a13a'),
  ],
  'cozy-home/09-covered-porch': (r) => [
    ...land(r, {
      sky: ['#a9cbe6', '#fbe9cf'],
      sun: [930, 210, '#fff0c8'],
      hills: ['#9db08a', '#7f9a6d', '#64835a'],
    }),
    flowers(r, 160, ['#e9d8f0', '#d99fc0', '#f6e3a0'], 600),
    ...[40, 400, 850, 1210].map((x) => box(x, 0, 30, 720, '#efe6d8', 'filter="url(#shadow)"')),
    box(0, 0, 1280, 60, '#b98f65', 'filter="url(#wood)"'),
    box(0, 470, 1280, 16, '#efe6d8'),
    times(34, (i) => box(i * 38 + 6, 486, 8, 234, '#efe6d8')),
    lights(r, 62, 40),
    plant(r, 170, 720, 130),
  ],
  'cozy-home/10-rustic-kitchen': (r) => [
    bricks(r, ['#b9a48c', '#d3c1a9', '#c8b498', '#dccdb8'], [110, 54]),
    ...[230, 400].flatMap((y) => [
      shelf(r, 20, y, 360, { wood: '#6b4226', things: false }),
      shelf(r, 900, y, 360, { wood: '#6b4226', things: false }),
    ]),
    ...[50, 130, 210, 290, 930, 1010, 1090, 1180].flatMap((x, i) => [
      vase(x + 20, 230, 0.8, ['#c98d5e', '#e9dcc0', '#7f9a8a', '#51646f'][i % 4]),
      box(x, 400 - 62, 46, 62, ['#d9b98f', '#b5533c', '#efe6d8'][i % 3], 'rx="6" filter="url(#shadow)"'),
    ]),
    box(0, 580, 1280, 26, '#7a4f2e', 'filter="url(#wood)"'),
    box(0, 606, 1280, 114, '#4f6358'),
    pendant(230, 440, '#b5533c', 0.7),
    plant(r, 1140, 580, 70),
  ],
  'cozy-home/11-knit-living-room': (r) => [
    wall(['#e9dfd2', '#d3c4b1']),
    sofa(20, 430, 350, '#c9b8a2', ['#b97f6a', '#efe6d8']),
    ...[0, 1, 2, 3, 4, 5].map((i) =>
      box(60 + i * 44, 540, 36, 120, i % 2 ? '#b97f6a' : '#d99f86', 'rx="14"'),
    ),
    print(90, 120, 180, 220, ['#faf5ec', '#b97f6a', '#d9cbb8', '#a9957c'], '#c9a77f'),
    floorLamp(1160, 710, 430),
    plant(r, 980, 710, 150, { pot: '#d9cbb8' }),
  ],
  'cozy-home/12-tiny-house-loft': (r) => [
    box(0, 0, 1280, 720, '#b3926a'),
    times(13, (i) => box(0, i * 56, 1280, 53, '#e3c9a3', 'filter="url(#wood)"')),
    pane(r, 930, 70, 260, 220, { view: 'trees' }),
    box(0, 330, 400, 26, '#8a5f3d', 'filter="url(#wood)"'),
    ...[60, 100].map((x) => box(x, 330, 10, 390, '#8a5f3d')),
    times(7, (i) => box(60, 380 + i * 48, 50, 9, '#8a5f3d')),
    ...['#b5533c', '#efe6d8', '#4f6f7f'].map((colour, i) =>
      box(180 + i * 66, 268, 80, 62, colour, 'rx="18" filter="url(#shadow)"'),
    ),
    shelf(r, 900, 450, 330),
    lights(r, 20, 40),
  ],
  'nature/02-zen-garden': (r) => [
    ...land(r, { sky: ['#cfe0e3', '#f0efe2'], hills: ['#a9bfae', '#8aa691'], from: 260 }),
    box(0, 420, 1280, 300, '#e2d9c4', 'filter="url(#plaster)"'),
    times(22, (i) =>
      shape(
        `M0 ${450 + i * 13}q320 ${i % 2 ? 10 : 6} 640 0t640 0`,
        'none',
        'stroke="#c9bda2" stroke-width="3"',
      ),
    ),
    ...[
      [150, 560, 90],
      [260, 600, 50],
      [1090, 580, 100],
    ].map(
      ([x, y, size]) =>
        disc(x, y, size, size * 0.55, '#7c8280', 'filter="url(#stone)"') +
        disc(x, y + size * 0.5, size * 1.1, 9, '#8fa56f'),
    ),
    tree(r, 1130, 430, 230, ['#9c3f3a', '#b9564a', '#cf7a5c']),
    tree(r, 110, 430, 190, ['#5d7f52', '#779a64', '#91b07a']),
  ],
  'nature/03-lakeside-golden-hour': (r) => [
    ...land(r, {
      sky: ['#6f83b0', '#e9a984', '#fbdca0'],
      sun: [330, 330, '#ffe2a0'],
      hills: ['#8c7f9c', '#6f6685', '#4f4c66'],
      from: 350,
      step: 50,
      water: ['#e6a987', '#5f6488'],
    }),
    ...[30, 90, 160, 1080, 1150, 1230].map((x) => pine(x, 560, r.between(200, 330), '#2a2c40')),
  ],
  'nature/04-forest-clearing': (r) => [
    ...land(r, { sky: ['#dbe9c8', '#f6f3d6'], sun: [640, 160, '#fffbe0'] }),
    times(22, (i) => box(i * 62 + r.between(-14, 14), 0, r.between(16, 30), 620, '#9db08f', 'opacity=".55"')),
    box(0, 560, 1280, 160, '#7fa15c'),
    ...[40, 170, 1040, 1200].map((x) => box(x, 0, 54, 650, '#4c3b2c', 'filter="url(#upright-wood)"')),
    ...[60, 200, 1060, 1210].map((x) => tree(r, x, 220, 250, ['#47703c', '#5f8a4c', '#7da561'])),
    flowers(r, 150, ['#fff', '#f3e08a', '#c9a9dd']),
  ],
  'nature/05-beach-sunset': (r) => [
    ...land(r, {
      sky: ['#41508c', '#c9688a', '#f9a66b', '#fdd79a'],
      sun: [900, 440, '#ffd9a0'],
      water: ['#f0a07a', '#6a5c93'],
    }),
    shape('M0 660q360-60 760-8t520-22v90H0z', '#d9b08c'),
    ...[
      [110, 700, 1],
      [210, 720, 0.8],
    ].map(
      ([x, y, size]) =>
        shape(
          `M${x} ${y}q${40 * size} ${-200 * size} ${10 * size} ${-390 * size}l${16 * size} 0q${36 * size} ${190 * size} ${14 * size} ${390 * size}z`,
          '#2b2136',
        ) +
        times(8, (i) =>
          shape(
            `M${x + 16 * size} ${y - 390 * size}q${90 * size} ${-60 * size} ${170 * size} ${40 * size}q${-90 * size} ${-30 * size} ${-170 * size} ${-40 * size}`,
            '#2b2136',
            `transform="rotate(${i * 45} ${x + 16 * size} ${y - 390 * size})"`,
          ),
        ),
    ),
  ],
  'stylized/01-magic-forest-waterfall': (r) => [
    ...land(r, { sky: ['#1f2f5f', '#3f6f8f', '#8fd0c0'], hills: ['#2f5f6f', '#24505c'], from: 250 }),
    shape('M960 230h120l40 330H920z', '#c9f3f2', 'opacity=".9"'),
    times(26, () => box(r.between(930, 1100), r.between(230, 500), 3, 70, '#fff', 'opacity=".6"')),
    disc(1020, 580, 260, 46, '#8fdcdc'),
    ...[40, 180, 330, 1230].map((x) => tree(r, x, 600, 330, ['#1f5f5c', '#2f8070', '#54a98a'], '#2b2b4a')),
    times(60, () => glow(r.between(0, 1280).toFixed(1), r.between(200, 700).toFixed(1), 16, '#d9ffb0', 0.9)),
  ],
  'stylized/02-sunflower-field': (r) => [
    ...land(r, { sky: ['#5fb3e6', '#cfeefb'], hills: ['#9cc77a', '#7fb25f'], from: 360 }),
    clouds(r, 6),
    box(0, 470, 1280, 250, '#5d9444'),
    times(150, (i) => {
      // Set by the index and not by chance, so that the flowers are painted from far to near and
      // the nearer ones cover those behind. It runs from 470, the edge of the field, to about 718.
      const y = 470 + (i / 150) * 250
      // Only the place from left to right is left to chance. The radius follows from `y`: about 6
      // at the far edge and about 34 in front. It must come after `y` for that reason.
      const [x, size] = [r.between(0, 1280), 5 + (y - 460) / 9]
      // The dark middle follows directly on its own petals, so that the next, nearer flower covers
      // both. Painting all the middles at the end would let those of hidden flowers show through.
      return disc(x, y, size, size, '#f7c52f') + disc(x, y, size * 0.45, size * 0.45, '#6b3f1f')
    }),
  ],
  'stylized/03-anime-bedroom': (r) => [
    wall(['#c9d3f3', '#e9cfe9'], ''),
    pane(r, 60, 70, 340, 300, { view: 'city', sky: ['#4a5fae', '#f0a0c0', '#fde0b0'], frame: '#fff' }),
    shelf(r, 900, 230, 340, { wood: '#f7f1ff' }),
    box(860, 520, 460, 200, '#f4b8cf', 'rx="30"'),
    box(940, 450, 180, 90, '#fff', 'rx="30" filter="url(#shadow)"'),
    box(0, 560, 420, 20, '#f7f1ff'),
    plant(r, 90, 560, 70, { pot: '#f4b8cf' }),
    lights(r, 16, 40),
  ],
  'stylized/04-cliffside-garden': (r) => [
    ...land(r, { sky: ['#59a8dd', '#dff3f7'], water: ['#4fb0c9', '#2b7f9f'] }),
    clouds(r, 5),
    shape('M0 300q180-30 300 80t40 340H0z', '#d9cdb4', 'filter="url(#stone)"'),
    shape('M1280 250q-200 20-280 150t-20 320h300z', '#d9cdb4', 'filter="url(#stone)"'),
    ...[60, 200, 1090, 1230].map((x, i) => tree(r, x, 400 + (i % 2) * 40, 170)),
    times(190, () =>
      disc(
        r.pick([r.between(0, 320), r.between(1000, 1280)]),
        r.between(430, 716),
        9,
        7,
        r.pick(['#e65f8a', '#f7b8cc', '#fff', '#9f6fd0']),
      ),
    ),
  ],
  'stylized/05-underwater-coral': (r) => [
    ...land(r, { sky: ['#7fe0e6', '#1f8fb0', '#0f4f7f'] }),
    ...[150, 420, 760, 1080].map((x) =>
      shape(`M${x} 0h90l120 720h-300z`, '#fff', 'opacity=".09" filter="url(#blur14)"'),
    ),
    shape('M0 650q300-40 640 10t640-20v80H0z', '#e9d3a0'),
    times(44, (i) => {
      // Odd branches grow on the left and even ones on the right, 22 on each side. The stretch
      // between 330 and 950 stays free for the person.
      const x = i % 2 ? r.between(0, 330) : r.between(950, 1280)
      // A branch is a thick line with round ends and no filling, not a closed shape. It starts at
      // y 690 on the sand and bends up by 100 to 260, so its tip lies between 590 and 430. The
      // minus before the last draw is what turns it upwards.
      return shape(
        `M${x} 690q${r.between(-50, 50)} -90 ${r.between(-30, 30)} ${-r.between(100, 260)}`,
        'none',
        `stroke="${r.pick(['#ff7f6a', '#f7a8c0', '#ffb84f', '#b06fd0'])}" stroke-width="${r.between(10, 24)}" stroke-linecap="round"`,
      )
    }),
    ...times(16, () => `${r.between(40, 1240).toFixed(0)},${r.between(60, 480).toFixed(0)};`)
      .split(';')
      .filter(Boolean)
      .map((at) => {
        // `times` gives one string, so the places travel through it as text such as "300,120;" and
        // are cut apart again. The filter drops the empty piece after the last semicolon. `Number`
        // matters for the sum below: with text, "300" + 14 would become "30014".
        const [x, y] = at.split(',').map(Number)
        // The body reaches 17 to either side and the tail starts at 14, so the two overlap by 3. A
        // fish at x 300 covers 283 to 317 with its body and 314 to 329 with its tail, and so looks
        // to the left.
        return disc(x, y, 17, 9, '#ffd24f') + shape(`M${x + 14} ${y}l15-9v18z`, '#ffd24f')
      }),
  ],
  'stylized/06-european-balcony': (r) => [
    ...land(r, { sky: ['#7fb6e0', '#fbe6cf'], hills: ['#b9b0c0'], from: 330 }),
    ...['#e9c39a', '#d99f7f', '#efdcb8', '#c98d7a', '#e6b98f'].map(
      (colour, i) =>
        box(i * 270 - 30, 250 + (i % 2) * 50, 262, 480, colour) +
        shape(`M${i * 270 - 44} ${250 + (i % 2) * 50}l145-74 145 74z`, '#a8553f') +
        times(6, (at) =>
          box(i * 270 + 14 + (at % 3) * 72, 300 + (i % 2) * 50 + Math.floor(at / 3) * 100, 34, 56, '#5f7f8f'),
        ),
    ),
    box(0, 540, 1280, 12, '#2b2b30'),
    times(44, (i) => box(i * 30, 552, 5, 168, '#2b2b30')),
    ...[60, 200, 340, 940, 1090, 1230].map((x) => plant(r, x, 600, 80, { pot: '#b5563f' })),
    times(90, () =>
      disc(
        r.pick([r.between(0, 390), r.between(890, 1280)]),
        r.between(450, 550),
        8,
        7,
        r.pick(['#e6395f', '#f78fa8', '#fff']),
      ),
    ),
  ],
  'stylized/07-mountain-campsite': (r) => [
    ...land(r, { sky: ['#101a3c', '#2f3f78', '#8f6f9f'], hills: ['#3a4270', '#2a325a', '#1c2444'] }),
    times(130, () => disc(r.between(0, 1280), r.between(0, 330), 1.6, 1.6, '#fff')),
    shape('M60 660L210 430l150 230z', '#e6863f', 'filter="url(#shadow)"') +
      shape('M170 660l40-170 40 170z', '#ffd98c'),
    glow(210, 610, 230, '#ffb45a', 0.7),
    glow(1050, 640, 260, '#ff8a3a', 0.9),
    shape('M1020 660q-10-60 30-110q40 60 20 110z', '#ffb02e'),
    ...[30, 420, 900, 1160, 1240].map((x) => pine(x, 690, r.between(220, 380), '#0f1730')),
    shape('M0 650q640 24 1280 0v70H0z', '#0f1730'),
  ],
  'stylized/08-night-market': (r) => [
    wall(['#241a3c', '#3a2350'], ''),
    ...[0, 250, 800, 1050].map((x, i) =>
      group(
        'filter="url(#shadow)"',
        box(x + 10, 340, 220, 380, '#4a2f4f'),
        times(6, (at) =>
          box(
            x + at * 40,
            300,
            40,
            70,
            at % 2 ? '#fff1dc' : ['#e0523f', '#3f8fa0', '#e8a13a', '#7f5fb0'][i],
            'rx="8"',
          ),
        ),
        box(x, 520, 240, 20, '#a9794b'),
        times(9, () => disc(x + r.between(20, 220), 508, 14, 12, r.pick(['#f7c52f', '#e0523f', '#7fb24f']))),
      ),
    ),
    ...[60, 180, 310, 430, 860, 980, 1110, 1230].map(
      (x, i) =>
        glow(x, 150 + (i % 3) * 44, 90, '#ff9a4a', 0.9) + disc(x, 150 + (i % 3) * 44, 24, 30, '#f0603a'),
    ),
    lights(r, 40, 50),
  ],
  'stylized/09-treehouse-village': (r) => [
    ...land(r, {
      sky: ['#f6c98f', '#f7e6b8'],
      sun: [640, 240, '#fff3c8'],
      hills: ['#b9b07a', '#8f9a5f'],
      from: 420,
    }),
    ...[150, 1100].map(
      (x, i) =>
        box(x, 0, 80, 720, '#5d4230', 'filter="url(#upright-wood)"') +
        group(
          'filter="url(#shadow)"',
          box(x - 90, 310 + i * 40, 250, 150, '#a9703f', 'filter="url(#wood)"'),
          shape(`M${x - 120} ${316 + i * 40}l155-110 155 110z`, '#7a3f2f'),
          box(x - 50, 350 + i * 40, 50, 56, '#ffdf8f'),
          box(x + 70, 350 + i * 40, 50, 56, '#ffdf8f'),
          box(x - 120, 458 + i * 40, 310, 14, '#6b4226'),
        ),
    ),
    shape('M340 470q300 130 640 30v10q-340 104-640-30z', '#6b4226'),
    ...[20, 330, 980, 1270].map((x) => tree(r, x, 260, 250, ['#6f8f3f', '#8fae4c', '#b0c46a'])),
  ],
  'stylized/11-cozy-rainy-cafe': (r) => [
    wall(['#5f4636', '#45322a']),
    pane(r, 40, 60, 420, 380, { view: 'city', sky: ['#3f5468', '#8f9fa8'], frame: '#2f221b', bars: 3 }),
    pane(r, 820, 60, 420, 380, { view: 'city', sky: ['#3f5468', '#8f9fa8'], frame: '#2f221b', bars: 3 }),
    times(130, () =>
      box(
        r.pick([r.between(40, 455), r.between(820, 1235)]),
        r.between(64, 400),
        2,
        26,
        '#dbe7ef',
        'opacity=".5"',
      ),
    ),
    ...[140, 340, 940, 1140].map((x) => pendant(x, 40, '#b5563f', 0.8)),
    box(0, 570, 1280, 24, '#9a653c', 'filter="url(#wood)"'),
    ...[180, 1080].map((x) =>
      group(
        'filter="url(#shadow)"',
        box(x, 522, 66, 48, '#f4ead9', 'rx="10"'),
        disc(x + 33, 572, 58, 8, '#f4ead9'),
      ),
    ),
    plant(r, 330, 570, 60),
  ],
  'stylized/12-desert-oasis': (r) => [
    ...land(r, {
      sky: ['#f29f6f', '#fbd9a0'],
      sun: [930, 190, '#fff0c0'],
      hills: ['#e6a866', '#d9924f', '#c97f42'],
      from: 340,
    }),
    disc(640, 620, 420, 60, '#4fb0b5'),
    disc(640, 612, 360, 40, '#8fd9d6', 'opacity=".6"'),
    ...[100, 230, 1060, 1190].map(
      (x, at) =>
        shape(`M${x} 640q30-140 6-${280 + (at % 2) * 50}h14q26 140 10 ${280 + (at % 2) * 50}z`, '#7a4f2e') +
        times(8, (i) =>
          shape(
            `M${x + 12} ${360 - (at % 2) * 50}q80-46 140 34q-76-30-140-34`,
            i % 2 ? '#5f8f4c' : '#7fae5c',
            `transform="rotate(${i * 45} ${x + 12} ${360 - (at % 2) * 50})"`,
          ),
        ),
    ),
  ],
  'stylized/13-sky-island': (r) => [
    ...land(r, { sky: ['#5f9fe6', '#bfe0f7', '#fdeef0'] }),
    clouds(r, 9),
    ...[
      [200, 400, 1],
      [1070, 340, 1.1],
      [660, 190, 0.4],
    ].map(
      ([x, y, size]) =>
        shape(
          `M${x - 190 * size} ${y}q190 ${-30 * size} ${380 * size} 0q${-50 * size} ${160 * size} ${-180 * size} ${230 * size}q${-150 * size} ${-80 * size} ${-200 * size} ${-230 * size}z`,
          '#8f7462',
          'filter="url(#stone)"',
        ) +
        disc(x, y, 192 * size, 30 * size, '#7fbf5f') +
        tree(r, x - 60 * size, y, 150 * size) +
        tree(r, x + 70 * size, y + 6, 110 * size, ['#e986a8', '#f7b8cc', '#ffe4ec']),
    ),
    shape('M1040 350h36l20 370h-76z', '#dff5fb', 'opacity=".75"'),
    group(
      'filter="url(#blur8)"',
      ...times(14, (i) => `${i};`)
        .split(';')
        .filter(Boolean)
        .map((i) => disc(Number(i) * 100, 700, 100, 44, '#fff')),
    ),
  ],
}

/**
 * Turns a name into a whole number, the same one at every run: "ab" gives (7 * 31 + 97) * 31 + 98
 * = 9832. The `| 0` keeps the sum within 32 bits, where the multiplication stays exact; the result
 * can be negative. Any change to a composed scene's name, even to its number, gives `chance`
 * another value.
 */
const seedOf = (name) => [...name].reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) | 0, 7)

/**
 * Both kinds end up alike here, as functions without arguments that give a finished picture, and
 * nothing is drawn before one is called. For the composed ones `chance` is called anew at each
 * drawing, so a second drawing doesn't go on with the numbers of the first. They all share the
 * 1.5, which the elaborate ones choose for themselves. If a name stood in both objects, the
 * composed scene would win, being spread last.
 */
export const scenes = {
  ...elaborate,
  ...Object.fromEntries(
    Object.entries(composed).map(([name, draw]) => [name, () => picture(draw(chance(seedOf(name))), 1.5)]),
  ),
}

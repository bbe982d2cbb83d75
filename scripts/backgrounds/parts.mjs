/** Furniture and landscape, made of the simple parts. */
import { books, box, disc, fade, glow, group, plant, ridge, shape, times } from './drawing.mjs'

export const bookColours = [
  '#31465a',
  '#7a3b33',
  '#c9b48f',
  '#4f6152',
  '#e6dccb',
  '#a8683f',
  '#2d2f35',
  '#8b8f86',
  '#b9975b',
  '#5c4a5e',
]

let counter = 0
/**
 * The counter belongs to the module and never goes back, so two panes in one picture get different
 * ids. The same scene drawn a second time therefore carries other ids than the first time.
 */
const newId = () => `part${(counter += 1)}`

/** A wall, lit from its left. */
export const wall = (colours, filter = 'plaster') => {
  const id = newId()
  // An empty `filter` passes through the `&&` as an empty attribute text, which is how the scenes
  // with `wall(colours, '')` get a plain wall.
  return fade(id, colours, true) + box(0, 0, 1280, 720, `url(#${id})`, filter && `filter="url(#${filter})"`)
}

/** What is seen through a window, or stands far away, on the sheet's right scale for its frame. */
const views = {
  // Gives an array of three shapes where the other views give a string. `pane` flattens and joins
  // the result, so both kinds work there.
  hills: (random, x, y, w, h) =>
    ['#9db4b4', '#6f9186', '#4b6f62'].map((colour, i) =>
      shape(ridge(random, 0, 40 - i * 8), colour, `transform="translate(${x} ${y + h * (0.55 + i * 0.14)})"`),
    ),
  city: (random, x, y, w, h) =>
    times(14, (i) => {
      // Towers are w / 11 wide but stand only w / 13 apart, so they overlap: 47 wide and 40 apart
      // for a pane of 520. The first and the last reach half a tower beyond the frame, which the
      // clip in `pane` cuts off.
      const [width, height] = [w / 11, h * random.between(0.2, 0.66)]
      const [left, top] = [x + (i * w) / 13 - width / 2, y + h - height]
      const lights = times(10, () =>
        box(
          left + random.between(3, width - 7),
          top + random.between(6, height - 8),
          4,
          6,
          '#ffd98c',
          `opacity="${random.between(0.2, 0.95).toFixed(2)}"`,
        ),
      )
      return box(left, top, width, height, random.pick(['#2c3850', '#35435e', '#24304a'])) + lights
    }),
  snow: (random, x, y, w, h) =>
    shape(ridge(random, 0, 30), '#e8eef5', `transform="translate(${x} ${y + h * 0.7})"`) +
    times(7, () =>
      pine(random.between(x, x + w), y + h * 0.95, random.between(h * 0.3, h * 0.6), '#5b7383'),
    ) +
    times(70, () => disc(random.between(x, x + w), random.between(y, y + h), 2.5, 2.5, '#fff')),
  trees: (random, x, y, w, h) =>
    times(26, () =>
      disc(
        random.between(x, x + w),
        y + h * random.between(0.45, 1.05),
        w * random.between(0.08, 0.16),
        h * random.between(0.1, 0.2),
        random.pick(['#5f8a55', '#7ba468', '#4b7248', '#93b679']),
      ),
    ),
  sea: (random, x, y, w, h) =>
    box(x, y + h * 0.58, w, h * 0.42, '#4f93ac') +
    times(16, (i) =>
      box(x + random.between(0, w * 0.8), y + h * (0.61 + i * 0.024), w * 0.16, 2, '#e4f5f7', 'opacity=".6"'),
    ),
}

/** A window with its frame, its bars and what lies behind it. */
export const pane = (
  random,
  x,
  y,
  w,
  h,
  { sky = ['#a9cbe6', '#f3ecdc'], view = 'hills', frame = '#efe8db', bars = 2 } = {},
) => {
  const id = newId()
  // The frame comes first, then the view clipped to the glass, then the bars on top. Two bars mean
  // halves: one upright, centred at x + w / 2, and a crossbar. One bar means neither, just open
  // glass.
  return group(
    'filter="url(#shadow)"',
    box(x - 14, y - 14, w + 28, h + 28, frame),
    fade(id, sky),
    `<clipPath id="${id}cut">${box(x, y, w, h, '')}</clipPath>`,
    group(
      `clip-path="url(#${id}cut)"`,
      box(x, y, w, h, `url(#${id})`),
      [views[view](random, x, y, w, h)].flat().join(''),
    ),
    times(bars - 1, (i) => box(x + (w * (i + 1)) / bars - 5, y, 10, h, frame)),
    bars > 1 ? box(x, y + h * 0.46, w, 8, frame) : '',
  )
}

/**
 * `y` is the top edge of the board, and the books and the plant are given the same `y` to stand
 * on. Without `things` nothing is drawn from `random`.
 */
export const shelf = (random, x, y, width, { wood = '#a9794b', tall = 104, things = true } = {}) =>
  (things
    ? group('filter="url(#shadow)"', books(random, x + 14, y, width * 0.62, tall, bookColours)) +
      plant(random, x + width * 0.82, y, 44, { pot: random.pick(['#efe9df', '#c98d5e', '#8fa39a']) })
    : '') +
  group(
    'filter="url(#shadow)"',
    box(x, y, width, 17, wood, 'filter="url(#wood)"'),
    box(x, y, width, 2, '#fff', 'opacity=".35"'),
  )

/** A framed print: a sun over two hills, in whatever colours. */
export const print = (
  x,
  y,
  w,
  h,
  [paper, sun, far, near] = ['#f4efe6', '#cf8a5b', '#8ba398', '#5b7566'],
  frame = '#2f2c28',
) =>
  group(
    'filter="url(#shadow)"',
    box(x, y, w, h, frame),
    box(x + 8, y + 8, w - 16, h - 16, paper),
    disc(x + w * 0.6, y + h * 0.36, w * 0.15, w * 0.15, sun),
    shape(
      `M${x + 8} ${y + h * 0.72}q${w * 0.3} ${-h * 0.3} ${w - 16} ${-h * 0.04}v${h * 0.32 - 8}h${16 - w}z`,
      far,
    ),
    shape(
      `M${x + 8} ${y + h * 0.86}q${w * 0.6} ${-h * 0.22} ${w - 16} ${-h * 0.06}v${h * 0.2 - 8}h${16 - w}z`,
      near,
    ),
  )

export const pendant = (x, length, colour = '#2d2b29', size = 1) =>
  box(x - 1.5, 0, 3, length, '#2b2724') +
  glow(x, length + 40 * size, 190 * size, '#ffdc9a', 0.7) +
  shape(
    `M${x - 14 * size} ${length}h${28 * size}l${34 * size} ${52 * size}h${-96 * size}z`,
    colour,
    'filter="url(#shadow)"',
  ) +
  disc(x, length + 52 * size, 44 * size, 6 * size, '#fff1c9')

export const floorLamp = (x, ground, height, colour = '#e9dcc0') =>
  glow(x, ground - height, 240, '#ffd893', 0.65) +
  box(x - 3, ground - height, 6, height, '#3a332d') +
  disc(x, ground, 40, 7, '#3a332d') +
  shape(`M${x - 34} ${ground - height - 50}h68l22 84h-112z`, colour, 'filter="url(#shadow)"')

export const sofa = (x, y, w, colour, cushions = ['#d9a05b', '#efe6d8']) =>
  group(
    'filter="url(#shadow)"',
    box(x, y, w, 130, colour, 'rx="26"'),
    box(x - 26, y + 46, 66, 170, colour, 'rx="26"'),
    box(x + w - 40, y + 46, 66, 170, colour, 'rx="26"'),
    box(x + 26, y + 104, w - 52, 120, colour, 'rx="16"'),
    box(x, y, w, 226, 'url(#round)', 'rx="26" opacity=".35"'),
    ...cushions.map((one, i) =>
      box(
        x + 46 + i * (w - 180),
        y + 38,
        88,
        82,
        one,
        `rx="16" transform="rotate(${i ? 9 : -9} ${x + 90 + i * (w - 180)} ${y + 80})"`,
      ),
    ),
  )

export const floor = (y, colour, filter = 'wood') =>
  box(0, y, 1280, 720 - y, colour, filter && `filter="url(#${filter})"`) +
  box(0, y - 12, 1280, 12, '#fff', 'opacity=".35"')

/**
 * The first colour is the mortar behind, the others are for bricks. Odd rows shift left by half a
 * brick, hence the extra one: at a width of 110, twelve shifted bricks would end at 1262, short of
 * the 1280 edge.
 */
export const bricks = (random, colours, [w, h] = [74, 30]) =>
  box(0, 0, 1280, 720, colours[0]) +
  group(
    'filter="url(#plaster)"',
    times(Math.ceil(720 / h), (row) =>
      times(Math.ceil(1280 / w) + 1, (i) =>
        box(i * w - (row % 2) * (w / 2), row * h, w - 3, h - 3, random.pick(colours.slice(1)), 'rx="2"'),
      ),
    ),
  )

export const slats = (colour, width = 34) =>
  box(0, 0, 1280, 720, '#1d130c') +
  times(Math.ceil(1280 / width), (i) =>
    box(i * width, 0, width - 5, 720, colour, 'filter="url(#upright-wood)"'),
  )

export const lights = (random, y, sag = 50) =>
  times(5, (i) => {
    const x = i * 300 - 80
    const bulbs = times(6, (at) => {
      const t = (at + 0.5) / 6
      // The same curve as the cord below: a quadratic one whose control point lies 2 * sag down
      // hangs 4 * sag * t * (1 - t) at t, so 50 in the middle for a sag of 50. Change both
      // together, or the bulbs leave the cord.
      const [bx, by] = [x + t * 300, y + 4 * sag * t * (1 - t)]
      return glow(bx.toFixed(0), by.toFixed(0), 46, '#ffd27a', 0.85) + disc(bx, by, 5, 7, '#fff3cf')
    })
    return shape(`M${x} ${y}q150 ${2 * sag} 300 0`, 'none', 'stroke="#2e2620" stroke-width="2"') + bulbs
  })

export const pine = (x, y, height, colour) =>
  shape(
    times(8, (i) => {
      const [top, half] = [y - height + (height * i) / 9, height * (0.045 + 0.024 * i)]
      // The base of a tier lies 0.14 of the height below its `top`, while the tip of the next one
      // lies only 0.051 below it, so the tiers overlap without gaps.
      return `M${x} ${top - height * 0.06}L${x + half} ${top + height * 0.14}H${x - half}z`
    }),
    colour,
  )

/** A round tree of many leaves. */
export const tree = (
  random,
  x,
  ground,
  size,
  leaves = ['#4f7f4c', '#6b9b5a', '#86b36d'],
  trunk = '#5a4030',
) =>
  shape(
    `M${x - size * 0.06} ${ground}l${size * 0.03} ${-size}h${size * 0.07}l${size * 0.04} ${size}z`,
    trunk,
  ) +
  leaves
    .map((colour, layer) =>
      times(20, () => {
        // The square root spreads the leaves evenly over the round crown. Without it they would
        // crowd at its centre.
        const [turn, far] = [random.between(0, 6.28), Math.sqrt(random.between(0, 1)) * size * 0.42]
        const r = size * random.between(0.1, 0.2) * (1 - layer * 0.2)
        return disc(
          x + Math.cos(turn) * far,
          ground - size * 1.15 + Math.sin(turn) * far * 0.8 - layer * size * 0.05,
          r,
          r * 0.85,
          colour,
        )
      }),
    )
    .join('')

/** Sky, light, hills in their haze, and perhaps water before them. */
export const land = (random, { sky, sun, hills = [], from = 330, step = 66, water }) => {
  const id = newId()
  // A list, not a string, so scenes spread it into their own. A missing sun or water leaves an
  // empty string in its place.
  return [
    fade(id, sky),
    box(0, 0, 1280, 720, `url(#${id})`),
    sun
      ? glow(sun[0], sun[1], 480, sun[2], 0.9) +
        disc(sun[0], sun[1], 32, 32, '#fffdf2', 'filter="url(#blur2)"')
      : '',
    ...hills.map((colour, i) => shape(ridge(random, from + i * step, 56 - i * 7), colour)),
    water
      ? fade(`${id}w`, water) +
        box(0, 500, 1280, 220, `url(#${id}w)`) +
        times(60, () => {
          const y = random.between(506, 715)
          // Glints widen towards the viewer: about 28 at y 506 and 153 at y 715.
          return box(
            random.between(0, 1280),
            y,
            (y - 460) * 0.6,
            2.5,
            '#fff',
            `opacity="${random.between(0.15, 0.5).toFixed(2)}"`,
          )
        })
      : '',
  ]
}

export const clouds = (random, count, colour = '#fff') =>
  times(count, () => {
    const [x, y] = [random.between(0, 1280), random.between(40, 240)]
    return group(
      'filter="url(#blur5)" opacity=".85"',
      times(5, (i) => disc(x + i * 40, y - (i % 2) * 18, 54, 24, colour)),
    )
  })

export const flowers = (random, count, colours, from = 560) =>
  times(count, () => {
    const y = random.between(from, 716)
    // Nearer flowers are larger: with the default `from` the radius runs from 3 at y 560 to 12.75
    // at y 716.
    const r = 3 + (y - from) / 16
    return disc(random.between(0, 1280), y, r, r * 0.8, random.pick(colours))
  })

/** What connected services answer to canvases. Those of the order desk keep what is changed. */
import { worldPart } from '../world'
import type { World } from '../world'

/** Orders and returns by day. */
const week = worldPart(() =>
  [203, 188, 240, 265, 231, 92, 65].map((orders, place) => ({
    day: ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday', 'Sunday'][place]!,
    orders,
    returns: [9, 14, 11, 12, 10, 4, 2][place]!,
  })),
)

/**
 * Args come unchecked, so each answer has to test the values it uses.
 */
type Answer = (world: World, args: Record<string, unknown>) => unknown

const answers: Record<string, Answer> = {
  // A deep copy, so that whoever gets the days can't change the world's own entries through them.
  list_week: (world) => ({ days: structuredClone(week(world)) }),
  set_orders: (world, { day, orders }) => {
    const entry = week(world).find((one) => one.day === day)
    // Anything but a whole number from 0 up leaves the entry alone: -5, 2.5 and "12" all give back
    // the day as it was.
    if (entry && Number.isInteger(orders) && (orders as number) >= 0) entry.orders = orders as number
    return { day: { ...entry } }
  },
  list_deals: () => ({
    items: [
      { title: 'First talk', amount: 18_400 },
      { title: 'Samples sent', amount: 12_900 },
      { title: 'Offer made', amount: 27_300 },
      { title: 'Agreed', amount: 9600 },
    ],
  }),
}

/**
 * Amounts come out as 30, 55 and 80.
 */
const returned = {
  items: ['Rain jacket, size M', 'Wool hat', 'Green parka, size L'].map((title, place) => ({
    id: `return-${place + 1}`,
    title,
    reason: place === 1 ? 'Did not like the colour' : 'Too small',
    amount: 30 + place * 25,
  })),
}

/**
 * An action without an entry above is answered by its mode: a write is merely confirmed, a read
 * gets the returns.
 */
export const runAction = (
  world: World,
  action: string,
  mode: 'read' | 'write',
  args: Record<string, unknown>,
): unknown => answers[action]?.(world, args) ?? (mode === 'write' ? { ok: true } : returned)

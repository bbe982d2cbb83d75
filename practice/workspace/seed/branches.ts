/** What the agents of the sample threads did in their repositories. */
import { stableId } from '../world'

/**
 * The state of one branch: its commits, what is changed but uncommitted, and perhaps a pull
 * request. In both places files map a path in the repository to the whole text of the file, not to
 * a diff.
 */
export interface BranchSeed {
  name: string
  /**
   * The sample below lists the older commit first, 178 before 176 minutes ago.
   */
  commits: { message: string; minutesAgo: number; files: Record<string, string> }[]
  /** Written, but not committed yet. */
  unsaved?: Record<string, string>
  /**
   * Left out for a branch without one, such as checkout-speed.
   */
  pullRequest?: { number: number; title: string; body: string }
}

/**
 * Plain text of a file, not code that runs here. It stands in an ordinary template, so a backtick,
 * a backslash or a dollar sign with a brace would have to be escaped. The file takes one pass to
 * count the entries of each kind and one to add up, so its time grows in step with the cart.
 */
const totals = `import type { Item } from '../cart/cart'
import { taxRate } from '../tax/rates'

const price = new Intl.NumberFormat('en', { style: 'currency', currency: 'EUR' })

const WHOLESALE_FROM = 3
const WHOLESALE_DISCOUNT = 0.1

export interface Totals {
  lines: ReadonlyMap<string, string>
  sum: string
  tax: string
}

/** Call it once for each change of the cart: it looks at every item once. */
export function recalculateTotals(items: readonly Item[], country: string): Totals {
  const discounts = discountsByKind(items)
  const lines = new Map<string, string>()
  let sum = 0
  let tax = 0
  for (const item of items) {
    const line = item.price * item.count * (1 - (discounts.get(item.kind) ?? 0))
    lines.set(item.id, price.format(line))
    sum += line
    tax += line * taxRate(country, item.kind)
  }
  return { lines, sum: price.format(sum), tax: price.format(tax) }
}

function discountsByKind(items: readonly Item[]): Map<Item['kind'], number> {
  const counts = new Map<Item['kind'], number>()
  for (const { kind } of items) counts.set(kind, (counts.get(kind) ?? 0) + 1)
  return new Map([...counts].map(([kind, count]) => [kind, count >= WHOLESALE_FROM ? WHOLESALE_DISCOUNT : 0]))
}
`

/**
 * Goes with the totals above: two shirts at 20 make 40, and with the third the discount of 0.1
 * applies to all, 60 × 0.9 = 54. The second test holds the single pass to under 50 ms for 2000
 * entries.
 */
const totalsTest = `import { expect, it } from 'vitest'
import { recalculateTotals } from './totals'

const shirt = (id: string) => ({ id, name: 'Shirt', kind: 'clothes', price: 20, count: 1 }) as const

it('gives a discount from the third item of a kind', () => {
  expect(recalculateTotals([shirt('a'), shirt('b')], 'DE').sum).toBe('€40.00')
  expect(recalculateTotals([shirt('a'), shirt('b'), shirt('c')], 'DE').sum).toBe('€54.00')
})

it('is quick with a full cart', () => {
  const cart = Array.from({ length: 2000 }, (_, place) => shirt(String(place)))
  const started = performance.now()
  recalculateTotals(cart, 'DE')
  expect(performance.now() - started).toBeLessThan(50)
})
`

/**
 * The last entry whose from is not after the day wins, so each country lists its entries by date.
 * Dates compare as text: '2026-12-31T23:59' sorts before '2027-01-01' and gives Estonia 0.22,
 * while '2027-01-01T00:01' sorts after it and gives 0.24. Books without a rate of their own take
 * the standard one, as in Slovakia before 2027, and an unknown country gets 0.19.
 */
const rates = `const rates: Record<string, { standard: number; books?: number; from?: string }[]> = {
  DE: [{ standard: 0.19, books: 0.07 }],
  EE: [{ standard: 0.22, books: 0.09 }, { standard: 0.24, books: 0.09, from: '2027-01-01' }],
  FR: [{ standard: 0.2, books: 0.055 }],
  SK: [{ standard: 0.23 }, { standard: 0.23, books: 0.05, from: '2027-01-01' }],
}

export const taxRate = (country: string, kind: string, day = new Date().toISOString()): number => {
  const rate = rates[country]?.findLast(({ from = '' }) => from <= day) ?? { standard: 0.19 }
  return (kind === 'books' && rate.books) || rate.standard
}
`

/**
 * The key is derived from the title, so a title changed here alone would give another id, and the
 * branch would no longer be found under its session.
 */
const session = (title: string): string => stableId(`session storefront ${title}`)

/** By git session. */
export const branches: Readonly<Record<string, BranchSeed>> = {
  [session('Faster checkout page')]: {
    name: 'checkout-speed',
    commits: [],
    unsaved: { 'src/checkout/totals.ts': totals, 'src/checkout/totals.test.ts': totalsTest },
  },
  [session('Tax rates for 2027')]: {
    name: 'tax-2027',
    commits: [
      { message: 'Let tax rates change on a day', minutesAgo: 178, files: { 'src/tax/rates.ts': rates } },
      {
        message: 'Test the night of New Year’s Eve',
        minutesAgo: 176,
        files: {
          'src/tax/rates.test.ts': `import { expect, it } from 'vitest'
import { taxRate } from './rates'

it('changes at midnight', () => {
  expect(taxRate('EE', 'clothes', '2026-12-31T23:59')).toBe(0.22)
  expect(taxRate('EE', 'clothes', '2027-01-01T00:01')).toBe(0.24)
})
`,
        },
      },
    ],
    pullRequest: {
      number: 41,
      title: 'Tax rates for 2027',
      body: 'Estonia and Slovakia change their rates on **1 January 2027**.\n\n- [x] Both rates\n- [x] A test around midnight',
    },
  },
}

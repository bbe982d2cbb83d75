/** The files of the sample projects. */
import { stableId } from '../world'
import type { ProjectKey } from './projects'

/**
 * Keys are paths from the root of the project, values the whole text of each file. Inside template
 * literals a backtick or backslash must be escaped to reach the file: \\s+ here becomes \s+ in
 * search.ts. The samples import each other by relative path, so moving one means changing its
 * importers too. Three entries of clothes at 20 each, count 1, get a discount of 0.1 in totals.ts,
 * so each line is 18; with the 0.19 of DE the sum is 54 and the tax 10.26. The discount counts
 * entries of one kind, not their count field.
 */
const storefront: Record<string, string> = {
  'README.md': `# Storefront

The shop of Northwind: product pages, search, cart and checkout.

## Run it

\`\`\`sh
npm install
npm run dev        # http://localhost:4000
npm run profile    # how long each page takes on a phone
\`\`\`

## Where things are

| Folder | What |
|---|---|
| \`src/checkout\` | the page on which people pay, and the sums on it |
| \`src/cart\` | what is in the cart, kept between visits |
| \`src/search\` | finding products by name, colour and size |
| \`src/tax\` | the rates of every country we deliver to |
`,
  'package.json': `{
  "name": "storefront",
  "private": true,
  "type": "module",
  "scripts": {
    "dev": "vite --port 4000",
    "build": "vite build",
    "test": "vitest run",
    "profile": "node scripts/profile.js"
  },
  "dependencies": {
    "react": "19.2.0",
    "react-dom": "19.2.0"
  }
}
`,
  'src/checkout/page.tsx': `import { useCart } from '../cart/cart'
import { recalculateTotals } from './totals'

export function CheckoutPage() {
  const { items, country } = useCart()
  const totals = recalculateTotals(items, country)

  return (
    <main>
      <h1>Checkout</h1>
      <ul>
        {items.map((item) => (
          <li key={item.id}>
            {item.name} <output>{totals.lines.get(item.id)}</output>
          </li>
        ))}
      </ul>
      <p>
        Together <strong>{totals.sum}</strong>, with {totals.tax} of tax
      </p>
      <button type="submit">Pay</button>
    </main>
  )
}
`,
  'src/checkout/totals.ts': `import type { Item } from '../cart/cart'
import { taxRate } from '../tax/rates'

const price = new Intl.NumberFormat('en', { style: 'currency', currency: 'EUR' })

export function recalculateTotals(items: Item[], country: string) {
  const lines = new Map<string, string>()
  let sum = 0
  let tax = 0
  for (const item of items) {
    // Discounts depend on the whole cart, so every line looks at all of them.
    const discount = items.reduce((best, other) => Math.max(best, discountFor(item, other, items)), 0)
    const line = item.price * item.count * (1 - discount)
    lines.set(item.id, price.format(line))
    sum += line
    tax += line * taxRate(country, item.kind)
  }
  return { lines, sum: price.format(sum), tax: price.format(tax) }
}

function discountFor(item: Item, other: Item, items: Item[]): number {
  const together = items.filter((one) => one.kind === item.kind && one.kind === other.kind)
  return together.length >= 3 ? 0.1 : 0
}
`,
  'src/cart/cart.ts': `import { createContext, useContext } from 'react'

export interface Item {
  id: string
  name: string
  kind: 'clothes' | 'books' | 'tools'
  price: number
  count: number
}

export const CartContext = createContext<{ items: Item[]; country: string }>({ items: [], country: 'DE' })

export const useCart = () => useContext(CartContext)
`,
  'src/cart/storage.ts': `import type { Item } from './cart'

const KEY = 'cart'

export const readCart = (): Item[] => JSON.parse(localStorage.getItem(KEY) ?? '[]')
export const writeCart = (items: Item[]) => localStorage.setItem(KEY, JSON.stringify(items))
`,
  'src/search/search.ts': `/** Words in any order; the name counts more than the description. */
export function score(query: string, product: { name: string; description: string }): number {
  const words = query.toLowerCase().split(/\\s+/).filter(Boolean)
  const count = (text: string) => words.filter((word) => text.toLowerCase().includes(word)).length
  return count(product.name) * 3 + count(product.description)
}
`,
  'src/tax/rates.ts': `const rates: Record<string, { standard: number; books?: number }> = {
  DE: { standard: 0.19, books: 0.07 },
  EE: { standard: 0.22, books: 0.09 },
  FR: { standard: 0.2, books: 0.055 },
  SK: { standard: 0.23 },
}

export const taxRate = (country: string, kind: string): number => {
  const rate = rates[country] ?? { standard: 0.19 }
  return (kind === 'books' && rate.books) || rate.standard
}
`,
  'public/robots.txt': 'User-agent: *\nDisallow: /checkout\n',
  'public/logo.svg': `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64">
  <rect width="64" height="64" rx="14" fill="#0b7285" />
  <path d="M18 46V18l28 28V18" fill="none" stroke="#fff" stroke-width="6" stroke-linejoin="round" />
</svg>
`,
}

/**
 * The reports and the table tell the same story, so a changed row needs a changed report. Week 14
 * has 1284 orders against 1211, which is 1.06 times as many and gives the 6 % in its report; 1211
 * against 1187 gives the 2 % of week 13. The baskets of 48.90 and 48.20 also stand in both places.
 */
const numbers: Record<string, string> = {
  'reports/week-13.md': `# Week 13

**1,211 orders**, 2 % more than the week before. The average basket is 48.90 €.

- The wool hats are sold out; the next delivery comes on the 12th.
- Half of all returns were about size.
`,
  'reports/week-14.md': `# Week 14

**1,284 orders, up 6 %.** The average basket is 48.20 €.

- Returns of the rain jacket doubled since Tuesday. Most people say that it runs small.
- One in five orders came from the newsletter.
`,
  'data/orders.csv': `week,orders,basket_eur,returns
11,1102,47.10,61
12,1187,48.40,58
13,1211,48.90,66
14,1284,48.20,97
`,
  'data/sources.json': `{
  "orders": "shop database, every night at two",
  "returns": "parcel service, every morning at six"
}
`,
  'how-to-read.md': `# How to read the numbers

An **order** counts on the day on which it is paid. A **return** counts on the day on which the parcel arrives here.
`,
}

/**
 * The folder in each key is part of the path, and no separate entry exists for the folder itself.
 */
const hiring: Record<string, string> = {
  'support-lead/profile.md': `# Support lead

We look for somebody who answers difficult letters kindly and tells us what we should change.
`,
  'support-lead/questions.md': `# First talk, 30 minutes

1. What made you stay with a shop as a customer?
2. A parcel is lost, and the birthday is tomorrow. What do you write?
`,
}

/**
 * The table and the note belong together: both late rows go through Gdansk, the port of the
 * strike, while the row for Rotterdam is on time. The note is a plain quoted string, so its line
 * breaks are written as \n, whereas the table takes them from the template literal.
 */
const orders: Record<string, string> = {
  'deliveries/april.csv': `order,port,due,state
8841,Gdansk,2026-04-09,late
8842,Rotterdam,2026-04-09,on time
8850,Gdansk,2026-04-11,late
`,
  'notes/strike.md':
    '# Strike in Gdansk\n\nFourteen orders are affected. Each customer gets a note with a new date.\n',
}

/**
 * The C sample squares the percentage and divides by 100, so 50 gives 25 and 100 gives 100. The
 * product is computed as int, not as unsigned char, which is why 100 * 100 does not overflow.
 */
const prototype: Record<string, string> = {
  'README.md':
    '# Lamp prototype\n\nA desk lamp that dims without a step, from full light down to one percent.\n',
  'firmware/dim.c': `#include "pwm.h"

#define PWM_HZ 240

/* The eye sees brightness as a curve, so the steps grow towards the bright end. */
void dim(unsigned char percent) {
  pwm_set(PWM_HZ, (percent * percent) / 100);
}
`,
  'housing/sizes.json': '{ "foot_mm": 140, "arm_mm": 380, "head_mm": 90 }\n',
}

/**
 * Partial lets a project go without files, while a key that is no ProjectKey fails to compile. The
 * shorthand makes the name of each constant the project key, and sampleFiles derives the id from
 * that key, so renaming a constant needs an explicit key here.
 */
const trees: Partial<Record<ProjectKey, Record<string, string>>> = {
  storefront,
  numbers,
  hiring,
  orders,
  prototype,
}

/**
 * An id is not turned back into a key. Each key is run through stableId with the prefix "project "
 * until one gives the wanted id, so the prefix must stay the same as wherever project ids are
 * made, such as in flows.ts. An unknown id, or a project without a tree, gives an empty record and
 * no error. For a known one the caller gets the shared record itself, not a copy, so writing to it
 * would change what later calls return.
 */
export const sampleFiles = (projectId: string): Record<string, string> =>
  Object.entries(trees).find(([key]) => stableId(`project ${key}`) === projectId)?.[1] ?? {}

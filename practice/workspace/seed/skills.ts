/** The skills library: built-in know-how by category, and what the workspace has written itself. */

export const builtIn: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  marketing: {
    'ab-testing': 'Use when somebody wants to plan, run or read an A/B test.',
    ads: 'Use for paid campaigns: where to advertise, to whom and at what price.',
    'content-strategy': 'Use when it is open what to write about next, and for whom.',
    copywriting: 'Use when a page, a headline or a button needs words.',
    cro: 'Use when people visit a page but do not go on.',
    emails: 'Use for newsletters and for series of mails.',
    launch: 'Use to plan the days around a launch.',
    pricing: 'Use for questions of price, packages and discounts.',
    'seo-audit': 'Use when a page is not found as it should be.',
    social: 'Use for posts on social networks.',
  },
}

/**
 * Each entry maps file paths to whole file texts. The template strings keep every space and line
 * break, so their lines start at the left edge: indenting them to match the code would put the
 * spaces into the files, and the front matter has to open with its dashes on the very first line.
 * Backticks inside a text need a backslash. Name and description stand both in the entry and in
 * the front matter, and nothing compares them, so change them together. There is no satisfies
 * here, so a misspelt author isn't caught at this place.
 */
export const custom = [
  {
    category: 'custom',
    name: 'product-texts',
    description: 'Use when a product of the shop needs a description or a better one.',
    author: 'mina',
    files: {
      'SKILL.md': `---
name: product-texts
description: Use when a product of the shop needs a description or a better one.
---

# Product texts

1. Read the data sheet first; never guess a material.
2. Begin with what the thing does for somebody, in at most twelve words.
3. Then size, material and care, one line each.
4. No “must-have”, no exclamation marks.

An example of each kind lies in \`references/\`.
`,
      'references/clothes.md': `# Rain jacket

Keeps you dry on the bicycle, and folds into its own pocket.

- Size: runs small, take one size more
- Material: recycled polyester
- Care: 30 degrees, no softener
`,
    },
  },
  {
    category: 'learned',
    name: 'refund-letters',
    description: 'Use when a customer gets money back: the tone, and what has to be in the letter.',
    author: 'yara',
    files: {
      'SKILL.md': `---
name: refund-letters
description: Use when a customer gets money back.
---

Say first that the money is on its way, and when it arrives. Apologise once, and only for what was our fault.
`,
    },
  },
] as const

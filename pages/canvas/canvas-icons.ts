/** The icons that the picker offers before anybody searches. */

export const CANVAS_ICON_CATEGORIES: readonly { label: string; icons: readonly string[] }[] = Object.entries({
  Analytics:
    'layout-dashboard chart-column chart-line chart-pie chart-area chart-bar chart-spline trending-up trending-down activity gauge target presentation table-2 sigma percent',
  Work: 'kanban list-checks list-todo square-check-big clipboard-list calendar calendar-days calendar-clock clock timer hourglass milestone flag goal workflow git-branch',
  'Sales & finance':
    'briefcase building-2 landmark wallet credit-card receipt banknote dollar-sign euro coins piggy-bank handshake shopping-cart store package truck',
  People:
    'users user user-check user-plus contact id-card users-round smile heart-handshake award trophy graduation-cap badge-check crown star thumbs-up',
  Communication:
    'mail inbox send message-square messages-square phone video megaphone bell at-sign rss share-2 link globe languages headset',
  Content:
    'file-text files folder folder-open book-open notebook-pen newspaper image camera film music pen-tool palette layers bookmark tag',
  'Engineering & ops':
    'code terminal database server cloud cpu bug wrench settings shield-check key-round plug zap rocket compass factory',
}).map(([label, icons]) => ({ label, icons: icons.split(' ') }))

/**
 * Flattened once, in the order of the categories, and handed out as the same array each time.
 */
const curatedIcons = CANVAS_ICON_CATEGORIES.flatMap(({ icons }) => icons)

/**
 * Limits the matches of a search, and with them the buttons to draw. The offered icons, returned
 * for text without a word, aren't cut.
 */
const MOST_RESULTS = 64

/** The names of the set that hold every word. Text without a word finds the offered ones. */
export function searchIcons(text: string, iconNames: readonly string[]): readonly string[] {
  // Splitting at hyphens as well as spaces makes “ Chart-LINE ” into “chart” and “line”, which
  // find both “chart-line” and “line-chart”. The filter drops empty parts: “-” splits into two of
  // them, and an empty term would match every name.
  const terms = text
    .trim()
    .toLowerCase()
    .split(/[\s-]+/)
    .filter(Boolean)
  if (terms.length === 0) return curatedIcons
  const found: string[] = []
  for (const name of iconNames) {
    // Terms match anywhere in a name, so “art” finds “chart-pie” too.
    if (!terms.every((term) => name.includes(term))) continue
    // push answers the new length, so the loop ends right at the 64th match.
    if (found.push(name) === MOST_RESULTS) break
  }
  return found
}

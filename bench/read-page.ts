import { PAGE_READ_SCRIPT } from '@host/browser/agent/page-scripts/list-elements'

import { openBarePage } from './bare-chromium'
import { medianRatioOf } from './ratio'

/** A page of 5,000 elements, with some of all kinds that agents are told of. */
const fill = `document.body.innerHTML = Array.from({ length: 1000 }, (_, index) =>
  '<section><h3>Item ' + index + '</h3><p>Some words</p><a href="/' + index + '">More</a><button>Buy</button></section>'
).join('')`

/** Looks at every element as briefly as one can. */
const bareWalk = `(() => {
  let seen = 0
  for (const element of document.querySelectorAll('*'))
    if (element.getBoundingClientRect().width && getComputedStyle(element).display !== 'none') seen++
  return seen
})()`

/** The list that an agent gets of a page, by a bare walk over the same elements. */
export async function readPageRatio(): Promise<number> {
  const bare = await openBarePage('about:blank')
  const timeOf = async (expression: string) => {
    // New boxes each time, as for an agent that has just done something.
    await bare.page.send('Runtime.evaluate', { expression: fill })
    const begun = performance.now()
    await bare.page.send('Runtime.evaluate', { expression, returnByValue: true })
    return performance.now() - begun
  }
  try {
    return await medianRatioOf(
      () => timeOf(PAGE_READ_SCRIPT('all', 'document', 400)),
      () => timeOf(bareWalk),
      15,
    )
  } finally {
    await bare.close()
  }
}

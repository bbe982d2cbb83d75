import type { Locator } from 'playwright-core'

/** Turns the wheel over what scrolls, until that has come to rest. */
export async function turnWheel(area: Locator, deltaY: number): Promise<void> {
  await area.hover()
  const atRest = area.evaluate(
    (element) => new Promise<void>((resolve) => element.addEventListener('scrollend', () => resolve())),
  )
  await Promise.all([atRest, area.page().mouse.wheel(0, deltaY)])
}

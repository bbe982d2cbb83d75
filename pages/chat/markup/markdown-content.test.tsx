// @vitest-environment happy-dom
import { render } from '@testing-library/react'
import { describe, expect, test } from 'vitest'
import { ThemeModeProvider } from '@/core/theme/theme-mode'
import { MarkdownContent, type MarkdownContentProps } from './markdown-content'

const draw = (text: string, props: Partial<MarkdownContentProps> = {}) => (
  <ThemeModeProvider>
    <MarkdownContent {...props}>{text}</MarkdownContent>
  </ThemeModeProvider>
)

const shownText = (container: Element) => container.textContent.replaceAll(/\s+/g, '')

describe('a text that is being written', () => {
  test.each([
    [
      'emphasis',
      'Some **bold words** here, *slanted ones*, ***both***, ~~gone~~ and __more__ of snake_case_names.',
    ],
    ['code', 'Run `npm test` or ``a ` b`` first.\n\n```js\nconst a = `x`\n\nlet b\n```\n\nThen go on.'],
    ['nested fences', 'See:\n\n````md\n# Title\n\n```js\n**a**\n```\n\nEnd\n````\n\nDone **now**.'],
    [
      'links',
      'Read [the **guide**](https://example.com/a_(b)?c=d "Title") and [1] or [x], then ![a chart](data:image/png;base64,AAAA) it.',
    ],
    ['headings', '# One\n\nText\n\n## Two\n- a\n- b\n\n---\n\n### Three\nMore\n'],
    ['lists', 'First:\n\n- one\n- two **2**\n  - inner\n\n1. a\n2. b\n\n   more\n\n3. c\n\nEnd.'],
    ['tables', 'Look:\n\n| Name | Size |\n| --- | ---: |\n| a | 1 |\n| **b** | 2 |\n\nAfter.'],
    ['quotes', 'He said:\n\n> A *calm* hand\n> writes\n\nand left.'],
    [
      'cards',
      'Found:\n\n:::app-card{color="good"}\n**Ticket**\n\n::app-meta[Tracker]{ts="1700000000"}\n:::\n\nThat is it at 12:30pm.',
    ],
  ])('shows %s only as what they end as', (_name, text) => {
    const { container, rerender } = render(draw(text))
    const whole = shownText(container)
    const wrong: string[] = []
    for (let end = 0; end < text.length; end++) {
      rerender(draw(text.slice(0, end), { streaming: true }))
      const shown = shownText(container)
      if (!whole.startsWith(shown))
        wrong.push(`${JSON.stringify(text.slice(0, end).slice(-30))} shows ${shown.slice(-30)}`)
    }
    expect(wrong).toEqual([])
  })
})

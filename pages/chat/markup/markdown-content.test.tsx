// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, describe, expect, it, test, vi } from 'vitest'
import { ArtifactPanelStore } from '../place/artifact-panel'
import { keepsPace } from '@/core/markup/testing'
import { AtomRegistryProvider } from '@/core/atom-registry'
import { ThemeModeProvider } from '@/core/theme/theme-mode'
import { MarkdownContent, type MarkdownContentProps } from './markdown-content'

/**
 * Gives the element without rendering it, so that a test can hand the next state of a text to
 * rerender and have the same tree updated instead of a new one mounted.
 */
const draw = (text: string, props: Partial<MarkdownContentProps> = {}) => (
  <AtomRegistryProvider>
    <ThemeModeProvider>
      <MarkdownContent {...props}>{text}</MarkdownContent>
    </ThemeModeProvider>
  </AtomRegistryProvider>
)

/**
 * Mounts a tree of its own on each call. Several calls in one test stand in the document side by
 * side until cleanup, and queries on screen or document see them all.
 */
const show = (text: string, props?: Partial<MarkdownContentProps>) =>
  render(draw(text, props)).container.querySelector('.markdown')!

/**
 * Blanks go, because breaks between blocks would otherwise count as differences in the words.
 */
const shownText = (container: Element) => container.textContent.replaceAll(/\s+/g, '')

// Takes the trees out of the document; otherwise a query by role would also find the buttons of
// earlier tests.
afterEach(cleanup)

describe('a text that is being written', () => {
  test.each([
    [
      'emphasis',
      'Some **bold words** here, *slanted ones*, ***both***, ~~gone~~ and __more__ of snake_case_names.',
    ],
    [
      'steps with code between them',
      '1. Run:\n```sh\nnpm *i*\n\nnpm `t`\n```\nthat is all\n2. Next:\n```sh\nx\n```\n## End\n- a\n> b\n',
    ],
    ['code', 'Run `npm test` or ``a ` b`` first.\n\n```js\nconst a = `x`\n\nlet b\n```\n\nThen go on.'],
    [
      'marks within marks',
      '**`code`** and *`more`*, <https://example.com> \\[a].\n\n````\n```\na\n```\n````',
    ],
    ['words without blanks between them', '**重要：**这是。**「テスト」**です'],
    ['nested fences', 'See:\n\n````md\n# Title\n\n```js\n**a**\n```\n\nEnd\n````\n\nDone **now**.'],
    [
      'links',
      'Read [the **guide**](https://example.com/a_(b)?c=d "Title") and [1] or [x], then ![a chart](data:image/png;base64,AAAA) it.',
    ],
    ['headings', '# One\n\nText\n\n## Two\n- a\n- b\n\n---\n\n### Three\nMore\n'],
    ['lists', 'First:\n\n- one\n- two **2**\n  - inner\n\n1. a\n2. b\n\n   more\n\n3. c\n\nEnd.'],
    ['tasks', 'To do:\n\n- [x] one\n- [ ] two\n'],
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
    // Draws every beginning of the text in turn, from the empty one to the one that lacks only the
    // last character, into the container that showed the whole.
    for (let end = 0; end < text.length; end++) {
      rerender(draw(text.slice(0, end), { streaming: true }))
      const shown = shownText(container)
      // What shows must be a beginning of the final words. For "Some **bo" that is "Somebo"; a
      // visible "Some**bo" would be a mark that vanishes later. Misses are gathered, so that a
      // failure lists every place instead of the first.
      if (!whole.startsWith(shown)) wrong.push(`${text.slice(0, end).slice(-30)} shows ${shown.slice(-30)}`)
    }
    expect(wrong).toEqual([])
  })

  test.each(['Two [three](https://example.com)', '- last', '1. last'])(
    'stays in place when it ends: %s',
    (end) => {
      const text = `One\n\n- a\n- b\n\n\`\`\`js\nlet c\n\`\`\`\n\n${end}`
      const { container, rerender } = render(draw(text, { streaming: true }))
      const elements = [...container.querySelectorAll('p, ul, ol, li, pre, a')]
      rerender(draw(text))
      expect([...container.querySelectorAll('p, ul, ol, li, pre, a')]).toEqual(elements)
      // Comparing the lists is not enough: toEqual takes two DOM nodes for equal when they look
      // alike. Only if the old elements are still in the document were they kept and not replaced
      // by twins.
      expect(elements.every((element) => element.isConnected)).toBe(true)
    },
  )
})

describe('what others write', () => {
  it('neither runs nor leads anywhere it should not', () => {
    const markdown = show(
      '<script>alert(1)</script> <img src=x onerror=alert(1)>\n\n[a](javascript:alert(1)) [b](data:text/html,x) [c](vbscript:x) [d](data:image/svg+xml,x) <javascript:alert(1)>',
    )
    // Asks for a[href] and not for a, so an anchor that has lost its address may still hold the
    // words of the link.
    expect(markdown.querySelectorAll('script, img, a[href]')).toHaveLength(0)
    expect(markdown.textContent).toContain('<script>alert(1)</script>')
  })

  it('loads no picture from elsewhere before the reader asks for it', () => {
    const markdown = show(
      '![Chart](https://one.example/a.png)\n\n![Other](https://one.example/b.png)\n\n![Own](data:image/png;base64,AAAA)',
    )
    expect([...markdown.querySelectorAll('img')].map(({ alt }) => alt)).toEqual(['Own'])
    fireEvent.click(screen.getByRole('button', { name: /Chart/ }))
    expect(screen.getByAltText('Chart')).toHaveProperty('referrerPolicy', 'no-referrer')
    // One click brings both outside pictures: "Other" comes along with "Chart", and the third is
    // the one that was there from the start.
    expect(markdown.querySelectorAll('img')).toHaveLength(3)
  })

  it.each([
    ['nested quotes', '>'.repeat(10_000)],
    ['nested items', '- '.repeat(10_000)],
    ['brackets', '['.repeat(10_000) + ']'.repeat(10_000)],
    ['emphasis', '*a_ '.repeat(10_000)],
    ['cards', ':::app-card\n'.repeat(10_000)],
    ['references', '[a]: b\n'.repeat(10_000)],
    ['open code with a long gap', `\`a${' '.repeat(100_000)}`],
    ['a megabyte', 'Some words of a long text. '.repeat(40_000)],
    ['a megabyte of paragraphs', 'Some **words** of a long text.\n\n'.repeat(32_000)],
  ])('is drawn without delay when it holds %s', (_name, text) => {
    // Hides the outer draw, since keepsPace wants a function of the text alone. Earlier drawings
    // go first, so that they do not pile up in the document. The word at the end gives a text
    // something to show that has nothing visible of its own, such as a row of definitions.
    const draw = (part: string) => {
      cleanup()
      expect(show(`${part} end`, { streaming: true }).textContent).not.toBe('')
    }
    expect(keepsPace(draw, text)).toBe(true)
  })

  it.each([']', '<!--', '<?'])('is drawn without delay when it is complete and full of %s', (mark) => {
    const draw = (part: string) => {
      cleanup()
      expect(show(part).textContent).not.toBe('')
    }
    // Dividing by the length of the mark gives 50,000 characters of each: 12,500 times "<!--", but
    // 25,000 times "<?". The word in front makes the line a paragraph, as a line that begins with
    // "<!--" would open an HTML block.
    expect(keepsPace(draw, `Words ${mark.repeat(50_000 / mark.length)}`)).toBe(true)
  })
})

test.each([
  'Some **strong words** and `code` (or `more`, at 5%).',
  '- An item of **one** line, with `code_of`.',
  '3. Another "item"',
  'Marks of other kinds, `a``b`',
  'Marks of other kinds, **a**b',
  'No marks, 2 * 3 * 4, a_b_c',
  'See www.example.com or a@example.com',
])('is drawn alike while it grows and when it is complete: %s', (text) => {
  // Compares the markup and not just the words, so an element or class that comes or goes when the
  // text is complete fails here too.
  expect(show(text, { streaming: true }).innerHTML).toBe(show(text).innerHTML)
})

it('shows the beginning of a very long text, and more of it on request', () => {
  const paragraph = 'Some words. '.repeat(100).trim()
  // Each paragraph has 1,199 characters, which makes about 240,000 with the blank lines between
  // them.
  const markdown = show(`${paragraph}\n\n`.repeat(200))
  const shown = () => [...markdown.querySelectorAll('p')].map(({ textContent }) => textContent)
  const before = shown()
  expect(before.length).toBeLessThan(100)
  fireEvent.click(screen.getByRole('button', { name: 'Show more' }))
  expect(shown().length).toBeGreaterThan(before.length)
  // A set of one text means that each paragraph shown is whole: the limit falls between
  // paragraphs, before the click and after it.
  expect(new Set([...before, ...shown()])).toEqual(new Set([paragraph]))
})

it('shows some of very many pictures, and more of them on request', () => {
  const pictures = Array.from({ length: 250 }, (_, n) => `- ![Picture ${n}](https://x.example/${n}.png)`)
  // This collection is live, so the same variable counts the pictures anew after the click. Of the
  // 250, 50 still wait then.
  const shown = show(pictures.join('\n')).getElementsByClassName('outside-picture')
  expect(shown).toHaveLength(100)
  fireEvent.click(screen.getByRole('button', { name: 'Show more' }))
  expect(shown).toHaveLength(200)
})

describe('elements', () => {
  it('gives links to the renderer of the message first', () => {
    // Null hands the link back to the usual drawing. The mention has to arrive with its own scheme
    // and its %20 as written, not decoded.
    const linkRenderer = (href: string) => (href.startsWith('mention:') ? <b>{href}</b> : null)
    const markdown = show('[@Ann](mention:user:a%20b) and [out](https://example.com)', { linkRenderer })
    expect(markdown.querySelector('b')?.textContent).toBe('mention:user:a%20b')
    expect(markdown.querySelector('a')?.rel).toBe('noopener noreferrer')
  })

  it('ends emphasis at the punctuation of any script', () => {
    // By the plain rules of CommonMark, asterisks between a punctuation mark and a letter, as in
    // "：**这", cannot close emphasis and would stay visible.
    const bold = [...show('**重要：**这是。**「テスト」**です').querySelectorAll('strong')]
    expect(bold.map(({ textContent }) => textContent)).toEqual(['重要：', '「テスト」'])
  })

  it('finds what a reference refers to anywhere in the text', () => {
    const markdown = show(
      'See [the guide][g] and this.[^1]\n\nMore.\n\n[g]: https://example.com\n[^1]: A *note*',
    )
    expect(markdown.querySelector('a')?.href).toBe('https://example.com/')
    // Three paragraphs and no fourth: the note is drawn once, where it was written, with its label
    // in front, although the reference stands in another paragraph.
    expect([...markdown.querySelectorAll('p')].map((line) => line.textContent)).toEqual([
      'See the guide and this.1',
      'More.',
      '1 A note',
    ])
  })

  // Attributes come before the label even where they were written after it, because restored joins
  // them to the name first. An attribute without a value comes back as its bare key, as in {open},
  // and the closing colons do not come back.
  it.each([
    ['Meet at 12:30pm or :shrug[me]{a="b"}', 'Meet at 12:30pm or :shrug{a="b"}[me]'],
    [':::note[Careful]{open}\nWet **paint**\n:::', ':::note{open}[Careful]Wet paint'],
    ['::video[Intro]{src="x"}', '::video{src="x"}[Intro]'],
  ])('keeps the words of %s', (text, shown) => {
    expect(show(text).textContent.replaceAll('\n', '')).toBe(shown)
  })

  it('keeps what follows an item without a blank line', () => {
    const markdown = show('- one\n```js\ntwo\n```\n2. three\n## Four\n- five\n<div>\n- six\n> seven')
    const texts = ['pre', 'ol', 'h2', 'blockquote'].map((name) => shownText(markdown.querySelector(name)!))
    expect(texts).toEqual(['two', 'three', 'Four', 'seven'])
    // Leaves open whether the dash before "six" shows as text or makes an item; the words and
    // their order are what counts.
    expect(shownText(markdown)).toMatch(/Fourfive<div>-?sixseven$/)
  })

  // With all markers three colons long, the first closing one would end the outer card.
  // nestContainers finds a greatest depth of 2, so the outer pair gets 3 + 2 - 1 = 4 colons and
  // the inner pairs keep 3. "Four" then still lies in the card, and "Five" after it.
  it('finds the end of each of several nested cards', () => {
    const markdown = show(
      ':::app-card\nOne\n\n:::app-fields\nTwo\n:::\n\n:::app-context\nThree\n:::\n\nFour\n:::\n\nFive',
    )
    const texts = ['.app-card', '.app-fields', '.app-context'].map((name) =>
      shownText(markdown.querySelector(name)!),
    )
    expect([...texts, shownText(markdown)]).toEqual([
      'OneTwoThreeFour',
      'Two',
      'Three',
      'OneTwoThreeFourFive',
    ])
  })

  it('draws the cards of services, and nothing unsafe in them', () => {
    const text = (color: string) =>
      `:::app-card{color="${color}" thumb="http://x.example/a.png"}\nHi\n\n::app-meta[Tracker]{href="http://x.example"}\n:::`
    // A known name becomes a variable of the theme and a hex colour stays as it is. "constructor"
    // is a key that plain objects inherit, so a careless lookup would find something there; it has
    // to get the default border.
    const accents = ['danger', '#f00', 'constructor'].map(
      (color) => show(text(color)).querySelector<HTMLElement>('.app-card')!.style.borderLeftColor,
    )
    expect(accents).toEqual(['var(--danger)', '#f00', 'var(--border-strong)'])
    // Searches the whole document, since the three cards drawn above are all still in it.
    expect(document.querySelectorAll('.app-card img, .app-card a, .app-card-thumb')).toHaveLength(0)
  })
})

describe('an artifact', () => {
  const text =
    ':::artifact{identifier="plan" title="Launch plan" type="text/markdown"}\n```md\n# Plan\n\n**Go**\n```\n:::'
  // Reads the state anew on each call; a snapshot kept in a variable would not show later changes.
  const panel = () => ArtifactPanelStore.getState()
  // The store lives outside the drawn tree, so cleanup leaves it filled, and the next test would
  // find the artifacts of this one.
  afterEach(() => panel().clearArtifacts())

  it('lies in the panel as it was written, and opens from its card', () => {
    show(text, { messageTimestamp: 5 })
    const [artifact] = panel().artifacts.values()
    // The id joins the time of the message, the identifier, the type and the title in lower case
    // with underscores. The fence is gone from the content, and as no language attribute is given,
    // artifactContent goes by the "md" of the fence.
    expect(artifact).toMatchObject({
      id: '5_plan_text/markdown_launch_plan',
      content: '# Plan\n\n**Go**',
      language: 'markdown',
    })
    expect(panel().panelOpen).toBe(false)
    const card = screen.getByRole('button', { name: 'Launch plan' })
    expect(card.title).toBe('Launch plan (markdown) · Click to preview')
    fireEvent.click(card)
    expect(panel()).toMatchObject({ panelOpen: true, currentArtifactId: artifact!.id })
  })

  it('shows the true ending of its name', () => {
    // U+202E turns the direction of what follows, so that this name would read as "aexe.jpg" on
    // the screen. The character has to be dropped from the card.
    show(text.replace('Launch plan', 'a\u202Egpj.exe'))
    expect(screen.getByRole('button').textContent).toBe('agpj.exe')
  })

  it('opens by itself once, and is nothing while it is being written', () => {
    show(text, { artifactsEnabled: false })
    expect(panel().artifacts.size).toBe(0)
    const { rerender } = render(draw(text, { autoOpenArtifacts: true }))
    expect(panel().panelOpen).toBe(true)
    panel().hidePanel()
    // New content under the same identifier and title counts as the same artifact, so a panel that
    // the reader has closed stays closed.
    rerender(draw(text.replace('Go', 'Stay'), { autoOpenArtifacts: true }))
    expect(panel()).toMatchObject({ panelOpen: false })
  })
})

it('copies code, and says so for two seconds', async () => {
  // Only the timeouts are replaced; promises still settle by themselves, which the write to the
  // clipboard needs.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const writeText = vi.fn(() => Promise.resolve())
  vi.stubGlobal('navigator', { clipboard: { writeText } })
  show('```js\nlet a\n```')
  fireEvent.click(screen.getByRole('button', { name: 'Copy' }))
  await vi.waitFor(() => screen.getByRole('button', { name: 'Copied' }))
  expect(writeText).toHaveBeenCalledWith('let a')
  // Each try moves the clock on by another two seconds, so a timeout that is set only after the
  // first try is reached by a later one. A name given as a string must match in full, so "Copied"
  // does not pass for "Copy".
  await vi.waitFor(() => {
    // The two seconds begin a moment after the word shows.
    vi.advanceTimersByTime(2000)
    screen.getByRole('button', { name: 'Copy' })
  })
  // Cleanup undoes only the rendering, so the clock and the navigator are given back here.
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

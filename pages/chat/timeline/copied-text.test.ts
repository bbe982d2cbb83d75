// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { copiedPart, copiedText } from './copied-text'

/**
 * A template's content belongs to a document of its own, so importNode makes a deep copy that the
 * test's document owns, like a fragment cut from a selection there.
 */
const fragment = (html: string): DocumentFragment => {
  const template = document.createElement('template')
  template.innerHTML = html
  return document.importNode(template.content, true)
}

// Each case holds its name, the HTML and the expected text. The first has a single block and so
// loses its bold marks; the second has two blocks, which is enough to turn the same words into
// markdown. In the nested list, the inner lines are indented by three spaces because "2. " is
// three characters long.
it.each([
  [
    'words of one line as they read',
    '<p>Two <strong>things</strong> <button>@Mina</button></p>',
    'Two things @Mina',
  ],
  ['headings and marks', '<h2>Why</h2><p>Two <strong>things</strong></p>', '## Why\n\nTwo **things**'],
  [
    'lists in lists',
    '<ol start="2"><li>One<ul><li>a</li><li><input type="checkbox" checked> b</li></ul></li><li>Two</li></ol>',
    '2. One\n   - a\n   - [x] b\n3. Two',
  ],
  [
    'code without its buttons',
    '<p>So:</p><div class="code-frame" data-language="ts"><div>ts<button>Copy</button></div><pre><code>a\n\n  b</code></pre></div>',
    'So:\n\n```ts\na\n\n  b\n```',
  ],
  [
    'tables',
    '<div><table><thead><tr><th>A</th><th>B</th></tr></thead><tbody><tr><td>1</td><td>x|y</td></tr></tbody></table></div>',
    '| A | B |\n| --- | --- |\n| 1 | x\\|y |',
  ],
  [
    'quotes and links',
    '<blockquote><p>One</p><p><a href="https://example.com">here</a></p></blockquote>',
    '> One\n>\n> [here](https://example.com)',
  ],
])('copies %s', (_what, html, text) => {
  expect(copiedPart(fragment(html)).text).toBe(text)
})

it('copies several messages with who said them, each whole one as it was written', () => {
  document.body.innerHTML =
    '<div data-message-id="1"><button>Mina</button><div class="markdown"><p>One two</p></div></div>' +
    '<div data-message-id="2"><div class="markdown"><p>Three</p></div><button>👍</button></div>'
  const selected = document.createRange()
  selected.setStart(document.querySelector('p')!.firstChild!, 4)
  // An offset in the body counts its child nodes, so 2 ends the selection just behind the second
  // message.
  selected.setEnd(document.body, 2)
  // The page holds no asterisks, so finding them in the result proves that the written source was
  // used for the message selected as a whole.
  const messageOf = (id: string) => ({ heading: `Person ${id}`, written: () => '**Three**' })
  expect(copiedText(document.body, selected, messageOf)).toEqual({
    text: 'Person 1\ntwo\n\nPerson 2\n**Three**',
    html: '<p><b>Person 1</b></p><p>two</p><p><b>Person 2</b></p><p>Three</p>',
  })
})

// The selection's common ancestor is the row itself, which lies in a table, so the result is null
// before the message is even looked up.
it('leaves the cells of a table to the browser, which keeps them apart', () => {
  const rows = '<tr><td>1</td><td>2</td></tr><tr><td>3</td><td>4</td></tr>'
  document.body.innerHTML = `<div data-message-id="1"><div class="markdown"><table>${rows}</table></div></div>`
  const selected = document.createRange()
  selected.selectNodeContents(document.querySelector('tr')!)
  const message = { heading: 'Mina', written: () => rows }
  expect(copiedText(document.body, selected, () => message)).toBeNull()
})

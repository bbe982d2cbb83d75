/** A few pages of the kinds that the web is made of, for whoever wants to see an agent at work on them. */

import { Refusal, Reply } from '@practice/workspace/http/call'

/**
 * Title and body go in as they are, so both must be ready HTML. The sticky header stays over
 * whatever scrolls beneath it, and pre-line makes each newline in an output a visible line break.
 */
const page = (title: string, body: string) => `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title}</title>
<style>
  body { font: 16px/1.5 system-ui, sans-serif; max-width: 720px; margin: 0 auto; padding: 24px; color: #1c2330; }
  header { position: sticky; top: 0; padding: 12px 0; background: #fff; border-bottom: 1px solid #d6dbe4; }
  label { display: block; margin: 12px 0; }
  input, select, textarea, button { font: inherit; padding: 6px 10px; }
  label input:not([type="checkbox"]), label select, label textarea { display: block; width: 100%; box-sizing: border-box; }
  output { display: block; margin: 16px 0; font-weight: 600; white-space: pre-line; }
  li { padding: 6px 0; }
</style>
</head>
<body>
${body}
</body>
</html>`

/**
 * The name field's own value property shadows the prototype's. A script that sets customer.value
 * to 'Ann' also sets known, so the input event that follows finds no difference and no greeting
 * appears. Typing, or calling the prototype's setter, leaves known behind: the event then stores
 * 'Ann' and shows 'Hello Ann'. The thanks use known, not the field. Empty parts drop out of them,
 * and the newline's backslash is doubled so that the browser's script gets an escape, not a line
 * break inside a string.
 */
const order = page(
  'Order a notebook',
  `<h1>Order a notebook</h1>
<form>
  <label>Name <input name="customer" required></label>
  <label>Notes <textarea name="notes" rows="3"></textarea></label>
  <label>Deliver on <input name="day" type="date"></label>
  <label>Paper <select name="paper"><option value="plain">Plain</option><option value="lined">Lined paper</option></select></label>
  <label><input name="gift" type="checkbox"> Wrap it as a gift</label>
  <label>Your drawing for the cover <input name="cover" type="file"></label>
  <button>Place the order</button>
  <button type="button" disabled>Pay later</button>
</form>
<output aria-live="polite"></output>
<script>
  const form = document.querySelector('form')
  const output = document.querySelector('output')
  const heard = []
  form.addEventListener('input', ({ target }) => heard.push(target.name))
  // As frameworks do it: the field's own property keeps the value that the page knows.
  const { customer } = form.elements
  const own = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')
  let known = ''
  Object.defineProperty(customer, 'value', { get: () => own.get.call(customer), set: (value) => { known = value; own.set.call(customer, value) } })
  customer.addEventListener('input', () => { if (customer.value !== known) { known = customer.value; output.textContent = 'Hello ' + known } })
  form.addEventListener('submit', (event) => {
    event.preventDefault()
    const { notes, day, paper, gift, cover } = form.elements
    output.textContent = [
      'Thank you, ' + known + '.',
      paper.value + ' paper' + (gift.checked ? ' as a gift' : '') + (day.value && ' on ' + day.value),
      notes.value,
      ...[...cover.files].map((file) => file.name),
    ].filter(Boolean).join('\\n')
  })
</script>`,
)

/**
 * Indexes 0 to 119 become notebooks 1 to 120, and buying the third sets the title to 'bought 3'.
 * The page, the frame and the box each scroll separately.
 */
const catalogue = page(
  'Catalogue',
  `<header><a href="/site/order">Order</a> <button id="menu" onclick="document.title = 'menu'">Menu</button></header>
<ol>${Array.from({ length: 120 }, (_, index) => `<li>Notebook ${index + 1} <button onclick="document.title = 'bought ${index + 1}'">Buy ${index + 1}</button></li>`).join('')}</ol>
<iframe src="/site/reviews" title="Reviews" width="100%" height="300"></iframe>
<div id="box" style="height: 120px; overflow: auto; border: 1px solid">${'<p>Small print</p>'.repeat(20)}</div>`,
)

/**
 * In a frame, the button changes the title of the outermost page, which works because both have
 * the same origin. Opened alone, the page is its own top.
 */
const reviews = page(
  'Reviews',
  `${'<p>Very good paper.</p>'.repeat(30)}
<button onclick="top.document.title = 'reviewed'">Write a review</button>`,
)

/**
 * The deep button sits two shadow roots down, where document.querySelector doesn't reach. Both
 * roots are open, so a script can go through the shadowRoot of my-card and then that of my-inner.
 */
const parts = page(
  'Parts',
  `<button aria-expanded="false">Filter</button>
<input type="password" aria-label="Secret" value="hunter2">
<my-card></my-card>
<iframe src="/site/reviews" title="Reviews" height="200"></iframe>
<div contenteditable="true" aria-label="Letter">Dear all</div>
<script>
  customElements.define('my-inner', class extends HTMLElement {
    connectedCallback() {
      this.attachShadow({ mode: 'open' }).innerHTML = '<button>Deep down</button>'
      this.shadowRoot.querySelector('button').onclick = () => (document.title = 'deep')
    }
  })
  customElements.define('my-card', class extends HTMLElement {
    connectedCallback() {
      this.attachShadow({ mode: 'open' }).innerHTML = '<button>In a card</button><my-inner></my-inner>'
    }
  })
</script>`,
)

/**
 * A drag carries the item's id, so dropping Write gives 'done write'. Without preventDefault on
 * dragover the browser would allow no drop. A stroke starts with one point and needs five moves to
 * exceed 5 and give 'drew true'; touch-action keeps touches from panning the page instead.
 */
const board = page(
  'Board',
  `<ul id="list">${['Write', 'Draw', 'Print'].map((name) => `<li draggable="true" id="${name.toLowerCase()}">${name}</li>`).join('')}</ul>
<div style="height: 500px"></div>
<div id="done" style="height: 120px; border: 2px dashed">Done</div>
<canvas width="400" height="200" style="border: 1px solid; touch-action: none"></canvas>
<div style="height: 900px"></div>
<script>
  const done = document.querySelector('#done')
  document.addEventListener('dragstart', ({ target, dataTransfer }) => dataTransfer.setData('text/plain', target.id))
  done.addEventListener('dragover', (event) => event.preventDefault())
  done.addEventListener('drop', ({ dataTransfer }) => (document.title = 'done ' + dataTransfer.getData('text/plain')))
  const canvas = document.querySelector('canvas')
  let line = null
  canvas.onpointerdown = ({ offsetX, offsetY }) => (line = [[offsetX, offsetY]])
  canvas.onpointermove = ({ offsetX, offsetY }) => line?.push([offsetX, offsetY])
  canvas.onpointerup = () => { document.title = 'drew ' + (line.length > 5); line = null }
</script>`,
)

/**
 * Each dialog halts the script until it is answered, so the title changes only afterwards.
 * Dismissing the last two gives 'confirmed false' and 'named null'.
 */
const questions = page(
  'Questions',
  `<button id="alert" onclick="alert('Saved'); document.title = 'alerted'">Save</button>
<button id="confirm" onclick="document.title = 'confirmed ' + confirm('Delete it?')">Delete</button>
<button id="prompt" onclick="document.title = 'named ' + prompt('New name?')">Rename</button>`,
)

/**
 * The ticks go on after the text has appeared. Its three spaces stay in textContent but are shown
 * as one.
 */
const news = page(
  'News',
  `<h1>News</h1>
<output></output>
<script>
  console.log('before')
  let count = 0
  setInterval(() => {
    count++
    console.warn('tick ' + count)
    console.log('detail ' + count)
    fetch('/site/news.json?turn=' + count)
  }, 50)
  setTimeout(() => (document.querySelector('output').textContent = 'The press   has stopped'), 300)
</script>`,
)

/**
 * The constants' names are the addresses: renaming order would break the catalogue's link to
 * /site/order.
 */
const pages: Record<string, string> = { order, catalogue, reviews, parts, board, questions, news }

/** What a browser gets for an address of the site. */
export function answerSite(pathname: string): Reply {
  // '/site/order' becomes 'order'; a path without the prefix stays whole and matches no page.
  const name = pathname.replace(/^\/site\//, '')
  // Answers the fetches of the news page. It comes before the lookup, which would refuse this
  // name.
  if (name === 'news.json') return new Reply(200, {})
  // Own keys only: 'constructor' would otherwise find an inherited member.
  if (!Object.hasOwn(pages, name)) throw new Refusal(404, 'The site has no such page.')
  // 'unsafe-inline' is what lets the pages' script blocks and onclick attributes run; eval stays
  // refused.
  return new Reply(200, pages[name], {
    'Content-Type': 'text/html; charset=utf-8',
    // Like many sites, these forbid scripts to run text.
    'Content-Security-Policy': "script-src 'self' 'unsafe-inline'",
  })
}

/** A small web site of the outside world: forms, links, a login, downloads, and a few bad manners. */
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'

import { endlessDrawing } from './endless-drawing'

/**
 * Serves a fixed table of paths over HTTP on a loopback port. `startSite` notes the path of each
 * request, looks it up in `pages` and hands the response to the answer found there. Answers come
 * from `page` and `download` or are written out by hand; some work out a title from the request
 * and then call `page` with the same response. Titles so carry results to whoever watches the
 * browser: a cookie's value, the fields of a form, the state of a camera.
 */
export interface Site {
  readonly url: string
  /** The paths that have been asked for. */
  readonly visits: string[]
  close(): Promise<void>
}

/**
 * Has to end the response itself, as `startSite` neither waits for an answer nor looks at what it
 * returns.
 */
type Answer = (response: ServerResponse, request: IncomingMessage) => void

/**
 * Title and body go in as they are, so they may hold markup. Direct children of the body stand at
 * absolute places 30px high: the button with `top: 50px` on the home page covers 50 to 80,
 * whatever stands around it.
 */
const page =
  (title: string, body: string): Answer =>
  (response) => {
    response.setHeader('Content-Type', 'text/html; charset=utf-8')
    response.end(`<!doctype html><title>${title}</title><link rel="icon" href="/icon.png">
<style>body { margin: 0; font: 16px sans-serif } body > * { position: absolute; left: 10px; height: 30px; margin: 0 }</style>
<body>${body}`)
  }

const download =
  (name: string, size: number, sent = size): Answer =>
  (response) => {
    response.setHeader('Content-Disposition', `attachment; filename="${name}"`)
    response.setHeader('Content-Length', size)
    // With `sent` below `size` the connection is cut after fewer bytes than Content-Length
    // promised, so the browser sees a download that fails midway: 1000 of 1,000,000 for `/broken`.
    // Cutting in the callback lets the written part leave first.
    response.write(Buffer.alloc(sent), () => (sent < size ? response.destroy() : response.end()))
  }

/**
 * Keys are bare paths without a query, so `/away?to=…` is found under `/away`.
 */
const pages: Record<string, Answer> = {
  '/': page(
    'Home',
    `<input id="name" aria-label="Name" style="top: 10px; width: 200px">
<button id="button" style="top: 50px" onclick="this.textContent = event.isTrusted + ' ' + event.detail">Press</button>
<select id="list" style="top: 90px"><option>One<option>Two<option>Three</select>
<a id="tab" href="/linked" target="_blank" style="top: 130px">A link</a>
<p style="top: 170px">A word, a w<b>or</b>d, and another Word.</p>
<input id="file" type="file" style="top: 210px">
<div id="drag" draggable="true" style="top: 250px; width: 60px; background: #8cf">Drag</div>
<div id="drop" style="top: 250px; left: 200px; width: 60px; background: #fc8">Drop</div>
<input id="day" type="date" value="2026-02-03" max="2026-02-05" style="top: 290px; width: 150px; padding: 0">
<input id="town" list="towns" style="top: 330px; width: 150px">
<datalist id="towns"><option value="Basel"><option value="Bern">the capital</option><option value="Zug"></datalist>
<div style="top: 4000px">The end</div>
<script>
drop.ondragover = (event) => event.preventDefault()
drop.ondrop = (event) => {
  event.preventDefault()
  drop.textContent = event.dataTransfer.files[0]?.name ?? 'Dropped'
}
</script>`,
  ),
  '/camera': page(
    'Camera',
    `<script>navigator.mediaDevices.getUserMedia({ video: true }).then(
      (stream) => (document.title = stream.getVideoTracks()[0].readyState),
      (error) => (document.title = error.name),
    )</script>`,
  ),
  '/linked': page('Linked', '<p>Another page</p>'),
  '/windows': page(
    'Windows',
    `<button style="top: 10px" onclick="open('/login', 'child', 'width=300')">Pop up</button>
<button style="top: 50px" onclick="document.documentElement.requestFullscreen()">Fill the screen</button>
<style>i { position: fixed !important; inset: auto 0 0 auto !important; width: 20px; background: #f00 } :fullscreen i { background: #00f }</style><i></i>`,
  ),
  '/forms': page(
    'Forms',
    `<form method="post" action="/sent" target="_blank" enctype="multipart/form-data" style="top: 10px">
<input type="file" name="file" hidden><button name="way" value="blank">To a new tab</button></form>
<form method="post" action="/sent" target="shop" style="top: 50px"><button name="way" value="named">To the shop</button></form>
<script>
const files = new DataTransfer()
files.items.add(new File(['1'], 'order.txt'))
document.querySelector('[type=file]').files = files.files
</script>`,
  ),
  '/sent': async (response, request) => {
    // The boundary between the parts of a multipart body stands only in this header; without it
    // `formData` could not split them.
    const headers = { 'Content-Type': request.headers['content-type'] ?? '' }
    const sent = new Response(Buffer.concat(await request.toArray()), { headers })
    const fields = request.method === 'POST' ? [...(await sent.formData())] : []
    // A file counts by its name. The first form of `/forms` gives the title `file: order.txt, way:
    // blank`, the second `way: named`.
    const words = fields.map(([name, value]) => `${name}: ${typeof value === 'string' ? value : value.name}`)
    page(words.join(', ') || 'Nothing', '')(response, request)
  },
  '/login': (response, request) => {
    // Max-Age makes the cookie outlast the browser session, for a day. `/who` shows its value as a
    // title.
    response.setHeader('Set-Cookie', 'who=ada; Max-Age=86400; Path=/')
    page('Signed in', '')(response, request)
  },
  '/who': (response, request) =>
    page(/who=(\w+)/.exec(request.headers.cookie ?? '')?.[1] ?? 'nobody', '')(response, request),
  '/file': download('report.bin', 1536),
  '/long': download(`${'long'.repeat(70)}.bin`, 10),
  '/broken': download('broken.bin', 1_000_000, 1000),
  '/away': (response, request) => {
    // Takes all that follows `to=` undecoded, so the target may have a query with `&` of its own.
    response.writeHead(302, { Location: /to=(.*)/.exec(request.url ?? '')?.[1] }).end()
  },
  '/secret': (response, request) => {
    const [, login = ''] = /^Basic (.+)/.exec(request.headers.authorization ?? '') ?? []
    if (atob(login) === 'ada:engine') page('Secret', '')(response, request)
    else response.writeHead(401, { 'WWW-Authenticate': 'Basic realm="Machines"' }).end('Nothing')
  },
  '/endless': (response) => {
    response.setHeader('Content-Type', 'text/html')
    // The response stays open on purpose: the page has a title but goes on loading until `close`
    // cuts the connection.
    response.write('<title>Endless</title>')
  },
  '/trap': (response) => {
    response.setHeader('Content-Type', 'text/html')
    response.end('<title>Trap</title><link rel="icon" href="/endless.svg">')
  },
  '/endless.svg': (response) => {
    response.setHeader('Content-Type', 'image/svg+xml')
    response.end(endlessDrawing)
  },
  '/icon.png': (response) => {
    response.end()
  },
}

export async function startSite(): Promise<Site> {
  const visits: string[] = []
  const server = createServer((request, response) => {
    const { pathname } = new URL(request.url ?? '/', 'http://site')
    // Noted before the lookup, so unknown paths count too, repeated ones count again, and the icon
    // that pages link to may turn up as `/icon.png`.
    visits.push(pathname)
    const answer = pages[pathname]
    if (answer) answer(response, request)
    else response.writeHead(404).end()
  })
  server.listen(0, '127.0.0.1')
  // Port 0 lets the system pick a free one, which `address()` can tell only once the server
  // listens.
  await once(server, 'listening')
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    visits,
    async close() {
      // `server.close` waits for open connections to end, and that of `/endless` never would by
      // itself.
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
    },
  }
}

export const escaped = (text: string): string =>
  text.replaceAll(/[&<>"]/g, (letter) => `&#${letter.charCodeAt(0)};`)

/** The look of every page that stands in for one of an outside service. */
export const outsidePage = (title: string, body: string): string => `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title}</title>
<style>
  :root { color-scheme: light dark; font: 15px/1.5 system-ui, sans-serif }
  body { max-width: 24rem; margin: 10vh auto; padding: 0 1rem }
  a, input, button { display: block; box-sizing: border-box; width: 100%; margin: 0.5rem 0; padding: 0.5rem 0.75rem }
  a { border: 1px solid #8884; border-radius: 0.5rem; color: inherit; text-decoration: none }
  small { opacity: 0.7 }
</style>
<h1>${title}</h1>
${body}
</html>`

/** Asks whether Orvel may in; each answer leads to an address of its own. */
export function accessPage(service: string, addressOf: (verdict: 'yes' | 'no') => string): string {
  const link = (verdict: 'yes' | 'no', text: string) => `<a href="${escaped(addressOf(verdict))}">${text}</a>`
  return outsidePage(
    `Let Orvel into ${escaped(service)}?`,
    `<p>This page stands in for the service’s own.</p>${link('yes', 'Allow')}${link('no', 'Don’t allow')}`,
  )
}

export const outsideHtml = { 'Content-Type': 'text/html; charset=utf-8' }

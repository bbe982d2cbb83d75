/** The look of every page that stands in for one of an outside service. */
export const outsidePage = (title: string, body: string): string => `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title}</title>
<style>
  :root { color-scheme: light dark; font: 15px/1.5 system-ui, sans-serif }
  body { max-width: 24rem; margin: 10vh auto; padding: 0 1rem }
  a { display: block; margin: 0.5rem 0; padding: 0.5rem 0.75rem; border: 1px solid #8884; border-radius: 0.5rem; color: inherit; text-decoration: none }
</style>
<h1>${title}</h1>
${body}
</html>`

export const outsideHtml = { 'Content-Type': 'text/html; charset=utf-8' }

const levels = Array.from({ length: 9 }, (_, level) => {
  const copies = `<use href="#l${level}" x="1"/>`.repeat(10)
  return `<g id="l${level + 1}">${copies}</g>`
})

/** A small file that keeps busy for hours whoever draws it. */
export const endlessDrawing = `<svg xmlns="http://www.w3.org/2000/svg" width="180" height="90">
<defs><path id="l0" d="M0 0h9v9z"/>${levels.join('')}</defs><use href="#l9"/></svg>`

/** Drawings from outside, made fit to stand in a page. */

const edited = (svg: string, edit: (root: SVGSVGElement) => void): string => {
  // The content of a template is inert: nothing in it runs or loads.
  const template = document.createElement('template')
  template.innerHTML = svg
  const root = template.content.querySelector('svg')
  if (!root) return ''
  edit(root)
  return root.outerHTML
}

const everyElement = (root: Element): Element[] => [root, ...root.querySelectorAll('*')]

const isWithin = (address: string): boolean => /^(?:#|data:image\/)/.test(address.trim())

/** Scales with its container, and neither runs, leads nor calls anywhere. */
export const tidySvg = (svg: string): string =>
  edited(svg, (root) => {
    for (const attribute of ['width', 'height']) root.removeAttribute(attribute)
    for (const property of ['width', 'max-width', 'height', 'max-height']) root.style.removeProperty(property)
    // A small drawing isn't blown up to the width of its place.
    const height = root
      .getAttribute('viewBox')
      ?.trim()
      .split(/[\s,]+/)[3]
    if (Number(height) > 0) root.style.setProperty('--drawn-height', `${height}px`)
    if (!root.getAttribute('style')) root.removeAttribute('style')
    if (!root.hasAttribute('preserveAspectRatio')) root.setAttribute('preserveAspectRatio', 'xMidYMid meet')

    for (const element of everyElement(root)) {
      if (element.localName === 'script') element.remove()
      for (const { name, value } of Array.from(element.attributes)) {
        const isAddress = /^(?:xlink:)?href$|^src/.test(name)
        const callsOut = /url\(\s*["']?(?!\s*["']?#)/i.test(value)
        if (name.startsWith('on') || callsOut || (isAddress && !isWithin(value)))
          element.removeAttribute(name)
      }
      if (element.localName === 'style') {
        element.textContent = element.textContent
          .replaceAll(/@import[^;]*;?/gi, '')
          .replaceAll(/url\(\s*(?!["']?#)[^)]*\)/gi, 'none')
      }
    }
  })

/** For a second copy in the same document: ids of its own. */
export const withOwnIds = (svg: string, suffix: string): string =>
  edited(svg, (root) => {
    const ids = new Set(everyElement(root).flatMap(({ id }) => id || []))
    const renamed = (text: string): string =>
      text.replaceAll(/#([\w-]+)/g, (reference, id: string) => (ids.has(id) ? reference + suffix : reference))
    for (const element of everyElement(root)) {
      for (const { name, value } of Array.from(element.attributes)) {
        const isWholeId = name === 'id' || (/^aria-(?:labelledby|describedby)$/.test(name) && ids.has(value))
        const next = isWholeId ? value + suffix : renamed(value)
        if (next !== value) element.setAttribute(name, next)
      }
      if (element.localName === 'style') element.textContent = renamed(element.textContent)
    }
  })

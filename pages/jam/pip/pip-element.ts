import { type PipIcon, pipIcons } from './pip-icons'

type Content = Node | string

/** An element of that document. Texts stay texts, whatever they hold. */
export function element<Tag extends keyof HTMLElementTagNameMap>(
  target: Document,
  tag: Tag,
  {
    dataset,
    ...members
  }: Partial<Omit<HTMLElementTagNameMap[Tag], 'dataset'>> & { dataset?: DOMStringMap } = {},
  ...content: Content[]
): HTMLElementTagNameMap[Tag] {
  const made = Object.assign(target.createElement(tag), members)
  Object.assign(made.dataset, dataset)
  made.append(...content)
  return made
}

const SVG = 'http://www.w3.org/2000/svg'

export function icon(target: Document, name: PipIcon): SVGElement {
  const drawing = target.createElementNS(SVG, 'svg')
  drawing.setAttribute('viewBox', '0 0 24 24')
  drawing.setAttribute('aria-hidden', 'true')
  for (const d of pipIcons[name]) {
    const path = target.createElementNS(SVG, 'path')
    path.setAttribute('d', d)
    drawing.append(path)
  }
  return drawing
}

/** The tooltip and the accessible name, which are one text here. */
export function setLabel(button: HTMLElement, label: string): void {
  button.title = label
  button.ariaLabel = label
}

/** Icons as markup: the composer builds its chips outside of the component tree, and they look like those here. */

const outline = (size: number, paths: string): string =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">${paths}</svg>`

/**
 * The strokes use currentColor, so the wrapper's colour mutes them whatever the colour of the
 * chip's text. The size of 10 scales the drawing, whose coordinates stay on a grid of 24.
 */
export const GLOBE_ICON_SVG = `<span style="color: var(--muted-foreground)">${outline(
  10,
  '<circle cx="12" cy="12" r="10"/><path d="M2 12h20M12 2a15 15 0 0 1 0 20 15 15 0 0 1 0-20"/>',
)}</span>`

/**
 * With no wrapper of its own, this one takes the text colour of the chip around it.
 */
export const BUILD_CANVAS_ICON_SVG = outline(
  12,
  '<rect x="3" y="3" width="7" height="9" rx="1"/><rect x="14" y="3" width="7" height="5" rx="1"/><rect x="14" y="12" width="7" height="9" rx="1"/><rect x="3" y="16" width="7" height="5" rx="1"/>',
)

/** Three sectors around a disc. */
export const CHROME_LOGO_SVG =
  '<svg xmlns="http://www.w3.org/2000/svg" width="12" height="12" viewBox="0 0 24 24" aria-hidden="true">' +
  '<path fill="#ea4335" d="M12 12 2.47 6.5a11 11 0 0 1 19.06 0z"/>' +
  '<path fill="#fbbc04" d="M12 12 21.53 6.5A11 11 0 0 1 12 23z"/>' +
  '<path fill="#34a853" d="M12 12v11A11 11 0 0 1 2.47 6.5z"/>' +
  '<circle cx="12" cy="12" r="5.5" fill="#fff"/><circle cx="12" cy="12" r="4.2" fill="#4285f4"/></svg>'

/**
 * Looks only at how the text begins, after trimming. An empty text, a relative path such as
 * favicon.ico and a scheme in capitals are all refused, and the caller then shows its globe.
 */
export const isUsableFaviconUrl = (text: string): boolean => /^(?:data:image\/|https?:\/\/)/.test(text.trim())

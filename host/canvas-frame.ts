/** The document in which canvases run. Their code comes from strangers, so nothing that it does may leave the frame. */

export const CANVAS_FRAME_PATH = '/canvas-frame.html'

/** Whoever serves the document has to send these: no connection leaves it, nor a look-up of a name. */
export const CANVAS_FRAME_HEADERS = { 'Connection-Allowlist': '()' }

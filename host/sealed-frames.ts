/** Documents in which the code of strangers runs that may send nothing to anybody. */

const CANVAS_FRAME_PATH = '/canvas-frame.html'
export const SEALED_PREVIEW_PATH = '/sealed-preview.html'
export const SEALED_FRAME_PATHS = [CANVAS_FRAME_PATH, SEALED_PREVIEW_PATH]

/** Whoever serves them has to send these: no connection leaves such a frame, nor a look-up of a name. */
export const SEALED_FRAME_HEADERS = { 'Connection-Allowlist': '()' }

/** The document in which the code of strangers runs that may send nothing to anybody. */
export const SEALED_FRAME_PATH = '/sealed-frame.html'

/** Whoever serves it has to send these: no connection leaves such a frame, nor a look-up of a name. */
export const SEALED_FRAME_HEADERS = { 'Connection-Allowlist': '()' }

/** What tool calls are given, as screens show it: without the secrets among it. */

const HIDDEN = '••••'

/** What such a name holds is for no screen. */
const SECRET_NAME = /secret|token|passw|api_?-?key|credential|authorization|private_?-?key/i

/**
 * The same within a text: a header, an address, a record written as text.
 * Names have a longest length, or a long text of such words would take minutes.
 */
const SECRET_IN_TEXT =
  /((?:secret|token|passw|api[_-]?key|credential|authorization|private[_-]?key)\w{0,40}["'\\]*\s*[:=]\s*["'\\]*(?:(?:bearer|basic|token)\s+)?|\bbearer\s+(?=\S{12}))[^\s"'\\&,;}]+/gi

export const hideSecretsInText = (text: string): string => text.replaceAll(SECRET_IN_TEXT, `$1${HIDDEN}`)

/** What may be shown of the value that stands under `name`. */
export function hideSecret<Value>(name: string, value: Value): Value | string {
  if (SECRET_NAME.test(name)) return HIDDEN
  return typeof value === 'string' ? hideSecretsInText(value) : value
}

/** The JSON of a value; nothing where it nests deeper than can be written out, let alone read. */
export function printWithoutSecrets(value: unknown, indent?: number): string | null {
  try {
    const line = JSON.stringify(value, hideSecret)
    // Only now: with indents it would take many seconds to find out that it nests too deep.
    return indent ? JSON.stringify(value, hideSecret, indent) : line
  } catch {
    return null
  }
}

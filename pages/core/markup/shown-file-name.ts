const DIRECTION_MARKS = /[\u061C\u200E\u200F\u202A-\u202E\u2066-\u2069]/g

/** Also those that a browser keeps side by side, and letters that look like one. */
const BLANKS = /[\s\u00AD\u115F\u1160\u200B-\u200D\u2060-\u2064\u2800\u3164\uFFA0]{2,}/g

/** A name that turns nothing round of what stands beside it. */
export const withoutDirectionMarks = (name: string): string => name.replace(DIRECTION_MARKS, '')

/**
 * A name as it ends in truth. Marks that turn the direction of writing round would show "exe.jpg" for one that ends in
 * ".exe", and a row of blanks would push that ending out of sight.
 */
export const shownFileName = (name: string): string => withoutDirectionMarks(name).replace(BLANKS, ' ')

const DIRECTION_MARKS = /[\u061C\u200E\u200F\u202A-\u202E\u2066-\u2069]/g

/** Marks that turn the direction of writing round would show "exe.jpg" for a name that ends in ".exe". */
export const withoutDirectionMarks = (name: string): string => name.replace(DIRECTION_MARKS, '')

/*
 * Compares two values by content, going down through arrays and records. Dates are equal by their
 * time and whatever is neither by `Object.is`, so NaN equals itself while 0 and -0 differ.
 */
import { isRecord } from './json-record'

/** For plain records: a member that is missing equals one without a value. */
export function deepEqual(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true
  if (one instanceof Date || other instanceof Date)
    return one instanceof Date && other instanceof Date && one.getTime() === other.getTime()
  if (Array.isArray(one) || Array.isArray(other))
    return (
      Array.isArray(one) &&
      Array.isArray(other) &&
      one.length === other.length &&
      one.every((item, index) => deepEqual(item, other[index]))
    )
  if (!isRecord(one) || !isRecord(other)) return false
  // `{ a: 1 }` equals `{ a: 1, b: undefined }`: the second pass lets a key be absent from `one` if
  // its value is undefined.
  return (
    Object.keys(one).every((key) => deepEqual(one[key], other[key])) &&
    Object.keys(other).every((key) => key in one || other[key] === undefined)
  )
}

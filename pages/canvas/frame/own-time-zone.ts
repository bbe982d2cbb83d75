type DateText = (locales?: Intl.LocalesArgument, options?: Intl.DateTimeFormatOptions) => string

/**
 * Has texts of dates and times read as around the canvas: in the zone of the user's account, which needn't be the
 * machine's. A canvas may still name another.
 */
export function showTimesIn(timeZone: string): void {
  const inZone = ([locales, options]: unknown[]) => [
    locales,
    { timeZone, ...(options as object | undefined) },
  ]
  Intl.DateTimeFormat = new Proxy(Intl.DateTimeFormat, {
    apply: (format, _self, given) => Reflect.construct(format, inZone(given)),
    construct: (format, given, target) => Reflect.construct(format, inZone(given), target),
  })
  for (const name of ['toLocaleString', 'toLocaleDateString', 'toLocaleTimeString'] as const) {
    const textOf: DateText = Date.prototype[name]
    const value = function (this: Date, ...given: unknown[]) {
      return Reflect.apply(textOf, this, inZone(given))
    }
    Reflect.defineProperty(Date.prototype, name, { value, configurable: true, writable: true })
  }
}

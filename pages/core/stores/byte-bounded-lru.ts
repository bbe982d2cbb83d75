interface ByteBoundedLruOptions<Key, Value> {
  maxEntries: number
  maxBytes?: number
  sizeOf?: (value: Value) => number
  onEvict?: (key: Key, value: Value) => void
}

const UNKNOWN_SIZE = 64

function defaultSizeOf(value: unknown): number {
  if (typeof value === 'string') return 2 * value.length
  if (value instanceof Blob) return value.size
  if (value instanceof ArrayBuffer || ArrayBuffer.isView(value)) return value.byteLength
  return UNKNOWN_SIZE
}

/** A map that drops what was used longest ago when it holds too many entries or too many bytes. */
export class ByteBoundedLruCache<Key, Value> {
  /** The oldest first. */
  private readonly entries = new Map<Key, { value: Value; bytes: number }>()
  private total = 0

  constructor(private readonly options: ByteBoundedLruOptions<Key, Value>) {}

  get size(): number {
    return this.entries.size
  }

  get bytes(): number {
    return this.total
  }

  has(key: Key): boolean {
    return this.entries.has(key)
  }

  get(key: Key): Value | undefined {
    const entry = this.entries.get(key)
    if (!entry) return undefined
    this.entries.delete(key)
    this.entries.set(key, entry)
    return entry.value
  }

  /** A value that is larger than the whole cache is not kept, nor is what stood under its key. */
  set(key: Key, value: Value): this {
    const { maxEntries, maxBytes = Infinity, sizeOf = defaultSizeOf, onEvict } = this.options
    this.delete(key)
    const bytes = sizeOf(value)
    if (bytes > maxBytes) return this
    this.entries.set(key, { value, bytes })
    this.total += bytes
    for (const [oldKey, old] of this.entries) {
      if (this.size <= maxEntries && this.total <= maxBytes) break
      this.delete(oldKey)
      onEvict?.(oldKey, old.value)
    }
    return this
  }

  delete(key: Key): boolean {
    this.total -= this.entries.get(key)?.bytes ?? 0
    return this.entries.delete(key)
  }

  clear(): void {
    this.entries.clear()
    this.total = 0
  }

  keys(): IterableIterator<Key> {
    return this.entries.keys()
  }
}

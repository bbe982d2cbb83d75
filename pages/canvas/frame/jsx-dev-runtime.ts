/**
 * Where in the canvas's source its elements come from. Code that is compiled for it hands each element's place along;
 * what React drew from the element leads back to it.
 */
import type { Require } from './modules'

interface SourcePlace {
  file: string
  line: number
  col: number
}

interface CompiledPlace {
  fileName: string
  lineNumber: number
  columnNumber: number
}

type Create = (type: unknown, props: unknown, key?: string) => { props: object }

const places = new WeakMap<object, SourcePlace>()

export function createJsxDevRuntime(require: Require, keepsPlaces: boolean) {
  const { jsx, jsxs, Fragment } = require('react/jsx-runtime') as {
    jsx: Create
    jsxs: Create
    Fragment: unknown
  }
  return {
    Fragment,
    jsxDEV(type: unknown, props: unknown, key?: string, hasFixedChildren?: boolean, place?: CompiledPlace) {
      const element = (hasFixedChildren ? jsxs : jsx)(type, props, key)
      if (keepsPlaces && place) {
        const { fileName, lineNumber, columnNumber } = place
        places.set(element.props, { file: fileName, line: lineNumber, col: columnNumber })
      }
      return element
    },
  }
}

/** What React keeps of a thing that it has drawn. */
interface Drawn {
  type: unknown
  memoizedProps: object | null
  return: Drawn | null
}

const drawnOf = (element: Element): Drawn | null => {
  const key = Object.keys(element).find((name) => name.startsWith('__reactFiber$'))
  return key ? (element as unknown as Record<string, Drawn>)[key]! : null
}

/**
 * The place of an element or of the nearest one around it, with how far that is, and the places where the components
 * around it are used, the innermost first.
 */
export function findSource(element: Element): {
  source?: SourcePlace
  nearest?: number
  via?: SourcePlace[]
} {
  let distance = 0
  let source: SourcePlace | undefined
  const via: SourcePlace[] = []
  for (let drawn = drawnOf(element); drawn; drawn = drawn.return) {
    const place = places.get(drawn.memoizedProps ?? places)
    const isElement = typeof drawn.type === 'string'
    if (!source && place) source = place
    else if (!source && isElement) distance += 1
    else if (place && !isElement) via.push(place)
  }
  if (!source) return {}
  return {
    source,
    ...(distance > 0 && { nearest: Math.min(distance, 64) }),
    ...(via.length > 0 && { via: via.slice(0, 4) }),
  }
}

/** The modules that a canvas's code can ask for. */

interface ScriptModule {
  exports: Record<string, unknown>
}

export type Require = (name: string) => unknown

/** Fills `module.exports` with the library's modules by their names. */
export type CanvasLibrary = (module: ScriptModule, exports: object, require: Require) => void

/** A library runs when one of its modules is first asked for. */
export function createRequire(
  libraries: Record<string, CanvasLibrary>,
  own: Record<string, () => object>,
): Require {
  const modules = new Map<string, unknown>()
  const waiting = new Map(Object.entries(libraries))
  const isOf = (library: string, name: string) => name === library || name.startsWith(`${library}/`)
  // A renderer belongs to the framework, and comes with it.
  const libraryOf = (name: string) =>
    [...waiting.keys()].find((library) => isOf(library, name.replace(/^react-dom\b/, 'react')))

  const require: Require = (name) => {
    if (!modules.has(name) && Object.hasOwn(own, name)) modules.set(name, own[name]!())
    const library = modules.has(name) ? undefined : libraryOf(name)
    if (library !== undefined) {
      const run = waiting.get(library)!
      waiting.delete(library)
      const module: ScriptModule = { exports: {} }
      run(module, module.exports, require)
      for (const [name, exported] of Object.entries(module.exports)) modules.set(name, exported)
    }
    if (!modules.has(name)) throw new Error(`There is no module "${name}" for canvases`)
    return modules.get(name)
  }
  return require
}

/** Runs the canvas's own code and answers what it exports. */
export function runScript(script: string, require: Require): Record<string, unknown> {
  const module: ScriptModule = { exports: {} }
  // oxlint-disable-next-line typescript/no-implied-eval -- running this code is what the frame is for
  const run = new Function('module', 'exports', 'require', `${script}\n//# sourceURL=canvas.js`)
  run(module, module.exports, require)
  return module.exports
}

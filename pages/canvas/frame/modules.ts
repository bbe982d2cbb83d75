/** The modules that a canvas's code can ask for. */

interface ScriptModule {
  exports: Record<string, unknown>
}

export type Require = (name: string) => unknown

/** A library runs when one of its modules is first asked for. It exports its modules by their names. */
export function createRequire(libraries: Record<string, string>, own: Record<string, () => object>): Require {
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
      const script = waiting.get(library)!
      waiting.delete(library)
      for (const [name, exported] of Object.entries(runScript(script, require, library)))
        modules.set(name, exported)
    }
    if (!modules.has(name)) throw new Error(`There is no module "${name}" for canvases`)
    return modules.get(name)
  }
  return require
}

/** Answers what the script exports. Browsers keep what they have compiled of a text, whoever has it run again. */
export function runScript(script: string, require: Require, name = 'canvas'): Record<string, unknown> {
  const module: ScriptModule = { exports: {} }
  // oxlint-disable-next-line typescript/no-implied-eval -- running this code is what the frame is for
  const run = new Function('module', 'exports', 'require', `${script}\n//# sourceURL=${name}.js`)
  run(module, module.exports, require)
  return module.exports
}

/** Runs the code of a flow's step: away from this process' own objects, and for a second at most. */
import { createContext, Script } from 'node:vm'

const SLOWEST_MS = 1000

/** Only texts go in and come out, so that the code gets hold of nothing here. */
export function runCode(code: string, names: Readonly<Record<string, unknown>>): unknown {
  const context = createContext(Object.create(null) as object, {
    codeGeneration: { strings: false, wasm: false },
    microtaskMode: 'afterEvaluate',
  })
  const script = new Script(`
    ${Object.entries(names)
      .map(([name, value]) => `const ${name} = JSON.parse(${JSON.stringify(JSON.stringify(value ?? null))})`)
      .join('\n')}
    let answer = '{"error":"The code did not come to an end."}'
    ;(async () => {
      ${code}
      ;return code(input)
    })().then(
      (output) => { answer = JSON.stringify({ output }) },
      (error) => { answer = JSON.stringify({ error: String(error) }) },
    )
  `)
  script.runInContext(context, { timeout: SLOWEST_MS })
  const { output, error } = JSON.parse(new Script('answer').runInContext(context) as string) as {
    output?: unknown
    error?: string
  }
  if (error !== undefined) throw new Error(error)
  return output
}

/** Every operation of every endpoint table, for tests that must hold for all of them. */
type Operation = (...args: unknown[]) => Promise<unknown>

const modules = import.meta.glob<Record<string, Record<string, Operation>>>(['./*.ts', '!./*test*.ts'], {
  eager: true,
})

/** By "table.operation". */
export const operations = new Map(
  Object.values(modules)
    .flatMap((members) => Object.entries(members).filter(([name]) => name.includes('Api')))
    .flatMap(([table, members]) => Object.entries(members).map(([name, run]) => [`${table}.${name}`, run])),
)

/** Passes for an id, a list and a record, whatever an operation makes of its arguments. */
const passingFor = (id: string) =>
  Object.assign(Array.of(id), { id, toString: () => id, split: () => [id], replace: () => id })

/** Calls an operation for the sake of its request: what it does with the answer is no matter. */
export async function callWith(id: string, run: Operation): Promise<void> {
  const argument = passingFor(id)
  await run(argument, argument, argument, argument).catch(() => undefined)
}

/** Something that the user can mend: told in one sentence, without a stack. */
export class Stop extends Error {}

/** Runs a command of this folder; a `Stop` ends it with its sentence alone. */
export async function run(command) {
  try {
    await command()
  } catch (failure) {
    console.error(failure instanceof Stop ? `\n${failure.message}\n` : failure)
    process.exit(1)
  }
}

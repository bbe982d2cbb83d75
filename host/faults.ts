/** People work in the application all day: a fault that nobody handled is told in the log, and it goes on. */
export function outliveFaults(): void {
  process.on('uncaughtException', (error) => console.error('[host] uncaught exception', error))
  process.on('unhandledRejection', (reason) => console.error('[host] unhandled rejection', reason))
  // Whoever started the application may have stopped reading what it prints.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})
}

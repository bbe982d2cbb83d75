/**
 * Builds a long Markdown text from a small stock of words and a number generator that starts from
 * the seed. Sentences go into lists, sections join those with code, a table and a quote, and
 * sections are added until the length is reached. The same seed gives the same text as long as the
 * order of the draws stays.
 */
const WORDS =
  'the build reads each setting once and keeps what it found beside the cache so that a later start needs no network while older entries wait for their turn in a queue of their own'.split(
    ' ',
  )

/** An answer such as agents write, of about 50 kB: no two seeds share a paragraph. */
export function longAnswer(seed: number): string {
  // One is added because a state of 0 would stay 0 at every multiplication.
  let state = seed + 1
  const random = (below: number): number => {
    // The product stays below 2^53 and is therefore exact. Seed 0 starts at 1 and goes to 48,271,
    // so `random(5)` gives 1.
    state = (state * 48_271) % 2_147_483_647
    return state % below
  }
  const words = (count: number): string =>
    Array.from({ length: count }, () => WORDS[random(WORDS.length)]!).join(' ')
  const sentence = (): string => {
    const text = `${words(4 + random(5))} **${words(2)}** ${words(5)} \`${words(1)}_${random(1000)}\` ${words(4)}.`
    return text[0]!.toUpperCase() + text.slice(1)
  }
  const list = (count: number, marker: (n: number) => string): string =>
    Array.from({ length: count }, (_, n) => `${marker(n)} ${sentence()}`).join('\n')
  const section = (n: number): string =>
    [
      `## ${n + 1}. ${words(4)}`,
      [sentence(), sentence(), sentence()].join(' '),
      `${sentence()} See [${words(2)}](https://example.com/${random(1000)}).`,
      list(5, () => '-'),
      [sentence(), sentence()].join(' '),
      `\`\`\`ts\n${Array.from({ length: 12 }, () => `const ${words(1)}${random(99)} = read('${words(3)}') // ${words(3)}`).join('\n')}\n\`\`\``,
      list(4, (n) => `${n + 1}.`),
      `| Name | Value | Note |\n| --- | ---: | --- |\n${Array.from({ length: 6 }, () => `| ${words(2)} | ${random(1000)} | ${words(3)} |`).join('\n')}`,
      `> ${sentence()}`,
    ].join('\n\n')
  let text = ''
  // The length is checked before a section is added, so the last one runs past 50,000.
  for (let n = 0; text.length < 50_000; n++) text += `${section(n)}\n\n`
  return text
}

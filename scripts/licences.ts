/** Beside the pages lies what the makers of the packages in them ask to be told: `licences.txt`, written by the build. */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import type { Plugin } from 'vite'

interface Package {
  folder: string
  name: string
  version: string
  license?: string
  homepage?: string
  repository?: string | { url: string }
}

/** The files of packages that have found their way into a bundle. */
const bundled = new Set<string>()

/** For bundles that the build of the pages doesn't see. */
export function noteBundled(files: Iterable<string>): void {
  for (const file of files) if (file.includes('/node_modules/')) bundled.add(file.replace(/^\0|\?.*$/g, ''))
}

/** For the bundles of workers, which have a build of their own. */
export const bundledInWorkers = (): Plugin => ({
  name: 'licences-of-workers',
  generateBundle: (_options, bundle) => {
    for (const file of Object.values(bundle)) if (file.type === 'chunk') noteBundled(file.moduleIds)
  },
})

export const licences = (): Plugin => ({
  name: 'licences',
  apply: 'build',
  generateBundle(_options, bundle) {
    for (const file of Object.values(bundle))
      noteBundled(
        file.type === 'chunk'
          ? file.moduleIds
          : file.originalFileNames.map((name) => resolve(this.environment.config.root, name)),
      )
    // The tokens' style sheet takes it in without a module of its own.
    noteBundled([resolve('node_modules/tailwindcss/index.css')])
    const packages = new Map(
      [...bundled].map(packageOf).map((one) => [`${one.name} ${one.version}`, one] as const),
    )
    const notices = [...packages].toSorted(([one], [other]) => one.localeCompare(other)).map(noticeOf)
    const source = ['These pages hold parts of the following packages.\n', ...notices].join(
      `\n${'-'.repeat(80)}\n\n`,
    )
    this.emitFile({ type: 'asset', fileName: 'licences.txt', source })
  },
})

/** Some packages have further `package.json` files inside, which name nobody. */
function packageOf(file: string): Package {
  let folder = dirname(file)
  for (;;) {
    const path = join(folder, 'package.json')
    const described = existsSync(path) ? (JSON.parse(readFileSync(path, 'utf8')) as Package) : undefined
    if (described?.name && described.version) return { ...described, folder }
    folder = dirname(folder)
  }
}

function noticeOf([title, { folder, license, homepage, repository }]: readonly [string, Package]): string {
  const texts = readdirSync(folder).filter((name) => /^(licen[cs]e|copying|notice)/i.test(name))
  const source = typeof repository === 'string' ? repository : repository?.url
  return [
    `${title}${license ? ` (${license})` : ''}`,
    source ?? homepage ?? '',
    ...texts.map((name) => `\n${readFileSync(join(folder, name), 'utf8').trim()}`),
    '',
  ].join('\n')
}

/**
 * Draws the logos of the tool-server catalogue into `public/mcp-logos/`: `npx tsx scripts/draw-logos.ts`. The files are
 * kept in the repository; run this only after changing the list in `pages/core/integrations/mcp-directory.ts`.
 */
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import * as icons from 'simple-icons'
import { LOGO_FILES } from '../pages/core/integrations/mcp-directory'

const FOLDER = 'public/mcp-logos'

/** Where a service's mark has another name than its logo here. */
const SLUGS: Readonly<Record<string, string>> = {
  alibaba: 'alibabacloud',
  chrome: 'googlechrome',
  dodo: 'dodopayments',
  mercado: 'mercadopago',
  motherduck: 'duckdb',
  nextjs: 'nextdotjs',
  sauce: 'saucelabs',
  shadcn: 'shadcnui',
}

/** Logos stand on a white tile, where pale marks would vanish. */
const onWhite = (hex: string): string => {
  const [red = 0, green = 0, blue = 0] = [0, 2, 4].map((at) => Number.parseInt(hex.slice(at, at + 2), 16))
  return 0.3 * red + 0.59 * green + 0.11 * blue > 190 ? '1f2328' : hex
}

const bySlug = new Map(Object.values(icons).map((icon) => [icon.slug, icon]))

rmSync(FOLDER, { recursive: true, force: true })
mkdirSync(FOLDER, { recursive: true })
for (const name of LOGO_FILES) {
  const icon = bySlug.get(SLUGS[name] ?? name)
  if (!icon) throw new Error(`There is no mark for ${name}.`)
  writeFileSync(
    `${FOLDER}/${name}.svg`,
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" fill="#${onWhite(icon.hex)}"><path d="${icon.path}"/></svg>\n`,
  )
}

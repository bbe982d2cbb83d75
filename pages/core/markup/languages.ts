/** Which language the code editor and the highlighter use for a code fence, a file or an artifact. */
import { ARTIFACT_TYPES } from '../artifacts'
import { fileExtension } from '../file-types'
import { lookUp } from '../look-up'

/** "name: word word" lines as a table of the names by word. */
export const byWord = (lines: string): Readonly<Record<string, string>> =>
  Object.fromEntries(
    lines
      .trim()
      .split('\n')
      .flatMap((line) => {
        // Only the first two pieces are used, so neither a name nor a word may contain a colon.
        const [name = '', words = ''] = line.split(':')
        // Words must be parted by single spaces, since two in a row would add an empty key. If a
        // word stands in two lines, the later line wins.
        return words
          .trim()
          .split(' ')
          .map((word) => [word, name.trim()])
      }),
  )

/**
 * Keys are lower case because the lookups lower the case of what they search for. Fence tags fall
 * back to this table too, so an entry here also changes how a fence with that word is read.
 */
export const EXTENSION_LANGUAGES = byWord(`
  javascript: js jsx mjs cjs
  typescript: ts tsx mts cts
  html: html htm xhtml
  css: css
  scss: scss sass
  less: less
  json: json jsonc json5
  yaml: yaml yml
  xml: xml svg xsl xsd
  ini: toml ini conf cfg properties env editorconfig
  markdown: md mdx markdown
  restructuredtext: rst
  cpp: c h cc cpp cxx hpp hh hxx
  rust: rs
  go: go
  java: java groovy gradle
  kotlin: kt kts
  scala: scala sc
  csharp: cs
  fsharp: fs fsx
  swift: swift
  objective-c: mm m
  python: py pyw pyi
  ruby: rb rake gemspec
  php: php phtml
  perl: pl pm
  lua: lua
  r: r
  julia: jl
  dart: dart
  shell: sh bash zsh fish ksh
  powershell: ps1 psm1
  bat: bat cmd
  dockerfile: dockerfile containerfile
  hcl: tf hcl tfvars
  bicep: bicep
  sql: sql
  mysql: mysql
  pgsql: pgsql
  graphql: graphql gql
  cypher: cypher
  sparql: sparql
  protobuf: proto protobuf
  solidity: sol
  redis: redis
  coffee: coffee litcoffee
  pug: pug jade
  handlebars: handlebars hbs
  razor: razor cshtml
  vb: vb vbs
  pascal: pas pp
  clojure: clj cljs edn
  scheme: lisp scm rkt
  elixir: ex exs
  mips: mips asm s
  wgsl: wgsl
  qsharp: q qs
  abap: abap
  apex: apex cls
  azcli: azcli
  flow9: flow
  freemarker2: ftl
  liquid: liquid
  mdx: mdxc
  powerquery: pq
  sb: sb
  st: st
  tcl: tcl
  twig: twig
  typespec: typespec tsp
  cameligo: cameligo mligo
  pascaligo: pascaligo
  leo: leo
  pla: pla
  sophia: sop aes
  systemverilog: sv svh v vh
  ecl: ecl
  msdax: dax msdax
  csp: csp
  plaintext: csv tsv txt log gitignore dockerignore
`)

/** Short tags of code fences; they outrank the table of extensions. */
export const FENCE_LANGUAGE_ALIASES = byWord(`
  typescript: ts tsx
  javascript: js jsx
  python: py pyw
  shell: sh bash zsh
  yaml: yml
  markdown: md mdx
  rust: rs
  ruby: rb
  csharp: cs
  cpp: cpp c h hpp
  kotlin: kt kts
  powershell: ps1 pwsh
  dockerfile: dockerfile docker
  hcl: tf
  protobuf: proto
  graphql: graphql gql
  plaintext: txt text plain
`)

const PLAIN = 'plaintext'

/** The editor language of a fence tag; a tag that nobody here knows is handed on as it is. */
export const normalizeFenceLanguage = (tag: string): string => {
  // "mts" is missing from the aliases and found among the extensions, while "zig" is in neither
  // and comes back trimmed and in lower case. Running a result through again can change it: "mdxc"
  // gives "mdx", which as a tag gives "markdown".
  const name = tag.trim().toLowerCase()
  if (name === '') return PLAIN
  return lookUp(FENCE_LANGUAGE_ALIASES, name) ?? lookUp(EXTENSION_LANGUAGES, name) ?? name
}

/** The language of the code fence that opens the text. */
export const fenceLanguage = (text: string): string | undefined => {
  // The tag stops at the first character that is no letter, digit, underscore or hyphen, so
  // "```c++" is read as "c" and gives "cpp". A fence without a tag gives undefined, not plaintext.
  const tag = /^```([\w-]+)/.exec(text.trim())?.[1]
  return tag && normalizeFenceLanguage(tag)
}

/**
 * Each end is handled by itself, so a text whose closing fence hasn't arrived yet still loses its
 * opening one. The last trim also takes the indentation of the first line of code.
 */
export const stripCodeFence = (text: string): string =>
  text
    .trim()
    .replace(/^```[\w-]*\r?\n?/, '')
    .replace(/\r?\n?```$/, '')
    .trim()

/**
 * Unlike an unknown fence tag, an unknown extension becomes plaintext and isn't handed on.
 */
const languageForExtension = (extension: string): string =>
  lookUp(EXTENSION_LANGUAGES, extension.toLowerCase()) ?? PLAIN

/**
 * Whole file names, in lower case, which are tried before the extension.
 */
const LANGUAGES_BY_NAME: Readonly<Record<string, string>> = {
  dockerfile: 'dockerfile',
  containerfile: 'dockerfile',
  makefile: PLAIN,
  gnumakefile: PLAIN,
  '.gitignore': PLAIN,
  '.dockerignore': PLAIN,
  '.editorconfig': 'ini',
  '.env': 'ini',
}

export const editorLanguageForPath = (path: string): string => {
  // Without a slash `lastIndexOf` gives -1, so the slice starts at 0 and keeps the whole path.
  const name = path.slice(path.lastIndexOf('/') + 1).toLowerCase()
  // What follows ".env." varies, as in ".env.local", so the prefix decides; plain ".env" is found
  // in the table of names.
  if (name.startsWith('.env.')) return 'ini'
  return lookUp(LANGUAGES_BY_NAME, name) ?? languageForExtension(fileExtension(name))
}

const LANGUAGES_BY_TYPE: Readonly<Record<string, string>> = {
  [ARTIFACT_TYPES.REACT]: 'typescript',
  [ARTIFACT_TYPES.HTML]: 'html',
  [ARTIFACT_TYPES.SVG]: 'xml',
  [ARTIFACT_TYPES.MARKDOWN]: 'markdown',
  [ARTIFACT_TYPES.MARKDOWN_SHORT]: 'markdown',
}

/** What the artifact says itself, else what its file name says, else what its type says. */
export const artifactLanguage = (artifact: {
  language?: string | undefined
  filePath?: string | undefined
  type?: string | undefined
}): string => {
  if (artifact.language) return normalizeFenceLanguage(artifact.language)
  // Plaintext counts as no answer from the file: "a.txt" of the HTML type is shown as html,
  // whereas "a.py" stays python.
  const ofFile = artifact.filePath ? editorLanguageForPath(artifact.filePath) : PLAIN
  return ofFile === PLAIN ? (lookUp(LANGUAGES_BY_TYPE, artifact.type ?? '') ?? PLAIN) : ofFile
}

export { FENCE_LANGUAGE_ALIASES as LANGUAGE_ALIASES, normalizeFenceLanguage as normalizeLanguage }

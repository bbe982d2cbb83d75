/*
 * Pins how fence tags, file paths and artifacts are turned into editor languages, including which
 * source wins when several could answer.
 */
import { expect, it } from 'vitest'

import { ARTIFACT_TYPES } from '../artifacts'
import {
  artifactLanguage,
  editorLanguageForPath,
  EXTENSION_LANGUAGES,
  FENCE_LANGUAGE_ALIASES,
  fenceLanguage,
  normalizeFenceLanguage,
  stripCodeFence,
} from './languages'

// Words are keys, so one listed twice counts once; adding or removing an entry means changing
// these numbers.
it('knows 160 extensions and 32 tags', () => {
  expect(Object.keys(EXTENSION_LANGUAGES)).toHaveLength(160)
  expect(Object.keys(FENCE_LANGUAGE_ALIASES)).toHaveLength(32)
})

// "constructor" is a member that plain objects inherit, and it must come back as an unknown tag,
// not as that member.
it.each([
  [' TSX ', 'typescript'],
  ['', 'plaintext'],
  ['zig', 'zig'],
  ['h', 'cpp'],
  ['mts', 'typescript'],
  ['constructor', 'constructor'],
])('reads the tag "%s" as %s', (tag, language) => {
  expect(normalizeFenceLanguage(tag)).toBe(language)
})

it.each([
  ['docker/Containerfile', 'dockerfile'],
  ['.env.local', 'ini'],
  ['.env', 'ini'],
  ['Makefile', 'plaintext'],
  ['NOTES.TXT', 'plaintext'],
  ['src/App.TSX', 'typescript'],
  ['logo.svg', 'xml'],
  ['LICENSE', 'plaintext'],
])('opens %s as %s', (path, language) => {
  expect(editorLanguageForPath(path)).toBe(language)
})

// A space after the backticks means no tag. Backticks inside the code stay, as only the two ends
// are stripped.
it('reads and removes the fence around a text', () => {
  expect([fenceLanguage(' ```py\nx\n```'), fenceLanguage('``` py'), fenceLanguage('x')]).toEqual([
    'python',
    undefined,
    undefined,
  ])
  expect(stripCodeFence('```py\r\nx = "```"\n```')).toBe('x = "```"')
})

it.each([
  [{ language: 'TS', filePath: 'a.py', type: ARTIFACT_TYPES.HTML }, 'typescript'],
  [{ filePath: 'a.py', type: ARTIFACT_TYPES.HTML }, 'python'],
  [{ filePath: 'a.txt', type: ARTIFACT_TYPES.HTML }, 'html'],
  [{ type: ARTIFACT_TYPES.MARKDOWN_SHORT }, 'markdown'],
  [{ type: ARTIFACT_TYPES.CODE }, 'plaintext'],
])('shows the artifact %o as %s', (artifact, language) => {
  expect(artifactLanguage(artifact)).toBe(language)
})

/*
 * Pins down the text side of the previews: a policy tag is put into the head of HTML, SVG markup
 * is completed until browsers draw it, and CSV text is split into a header and rows. The cases put
 * text in and compare the value that comes out, so no DOM is needed.
 */
import { expect, it } from 'vitest'
import { keepsPace } from '@/core/markup/testing'
import { detectCsvDelimiter, parseCsvTable } from './csv-table'
import {
  buildHtmlPreviewDocument,
  normalizeSvgMarkup,
  PREVIEW_CONTENT_SECURITY_POLICY,
} from './preview-documents'

/**
 * Built from the exported constant, so a reworded policy leaves these cases passing; only the tag
 * around it is fixed here.
 */
const policy = `<meta http-equiv="Content-Security-Policy" content="${PREVIEW_CONTENT_SECURITY_POLICY}">`

it.each([
  ['a fragment', '<p>Hi</p>', `<head>${policy}`],
  [
    'a document with a head',
    '<!DOCTYPE html><html><head lang="a"><title>T',
    `<head lang="a">${policy}<title>T`,
  ],
  [
    'a document with a header alone',
    '<html lang="en"><header>T',
    `<html lang="en"><head>${policy}</head><header>`,
  ],
])('puts the policy first into the head of %s', (_what, content, part) => {
  expect(buildHtmlPreviewDocument(content)).toContain(part)
})

it('has no document for an empty text, and leaves one without a head as it is', () => {
  expect(buildHtmlPreviewDocument(' \n')).toBeUndefined()
  expect(buildHtmlPreviewDocument('<!doctype html><body>x')).toBe('<!doctype html><body>x')
})

it('looks for the head of a long page in no time', () => {
  // Thousands of opened tags that never close would take quadratic time in a search that scans to
  // the end from each of them.
  expect(keepsPace(buildHtmlPreviewDocument, '<head '.repeat(30_000))).toBe(true)
})

it('completes SVG markup that browsers would not draw', () => {
  expect(normalizeSvgMarkup('\uFEFF<?xml version="1.0"?>\n<svg width="1"/>')).toBe(
    '<svg xmlns="http://www.w3.org/2000/svg" width="1"/>',
  )
  expect(normalizeSvgMarkup('<!-- a --><svg/>')).toBe('<!-- a --><svg/>')
})

it.each([
  ['a;"b,c,d";e', ';'],
  ['a\tb,c\td', '\t'],
  ['one', ','],
  ['a,b;c', ','],
])('finds what stands between the values of %j', (line, delimiter) => {
  // The second line has four semicolons against three commas, yet `one` and `a,b;c` expect a
  // comma: the first line alone decides, and a tie goes to the comma. Delimiters within quotes
  // don't count, or `a;"b,c,d";e` would be a tie of two each.
  expect(detectCsvDelimiter(`${line}\nx,x,x,x;;;;`)).toBe(delimiter)
})

it('reads quoted values with line ends, quotes and delimiters, and fills up short rows', () => {
  // The blank line between rows stays as a row of empty values, while the last line end adds none.
  // A row longer than the header keeps its extra value.
  expect(parseCsvTable('\uFEFF"a";b;c\r\n"1;""x""\n2";3\r\n\r\n4;5;6;7\r\n')).toEqual({
    header: ['a', 'b', 'c'],
    rows: [
      ['1;"x"\n2', '3', ''],
      ['', '', ''],
      ['4', '5', '6', '7'],
    ],
  })
  expect(parseCsvTable(' \n')).toBeUndefined()
})

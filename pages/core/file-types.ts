/** What a file is, told by its name: how it previews and under which MIME type its bytes are handed on. */
import { lookUp } from './look-up'

const IMAGE_EXTENSIONS: ReadonlySet<string> = new Set(['png', 'jpg', 'jpeg', 'gif', 'webp', 'bmp', 'avif'])

const MIME_TYPES: Readonly<Record<string, string>> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  bmp: 'image/bmp',
  avif: 'image/avif',
  pdf: 'application/pdf',
  ico: 'image/x-icon',
  mp3: 'audio/mpeg',
  wav: 'audio/wav',
  ogg: 'audio/ogg',
  oga: 'audio/ogg',
  opus: 'audio/ogg',
  flac: 'audio/flac',
  m4a: 'audio/mp4',
  aac: 'audio/aac',
  mp4: 'video/mp4',
  m4v: 'video/mp4',
  webm: 'video/webm',
  mov: 'video/quicktime',
  ogv: 'video/ogg',
  svg: 'image/svg+xml',
  html: 'text/html',
  htm: 'text/html',
  css: 'text/css',
  js: 'text/javascript',
  mjs: 'text/javascript',
  json: 'application/json',
  md: 'text/markdown',
  mdx: 'text/markdown',
  csv: 'text/csv',
  xml: 'application/xml',
  txt: 'text/plain',
}

export type PreviewKind =
  | 'image'
  | 'pdf'
  | 'audio'
  | 'video'
  | 'docx'
  | 'spreadsheet'
  | 'tiff'
  | 'heic'
  | 'font'
  | 'zip'

/** Those that no MIME type above tells. */
const PREVIEW_KINDS: Readonly<Record<string, PreviewKind>> = {
  pdf: 'pdf',
  docx: 'docx',
  xlsx: 'spreadsheet',
  xlsm: 'spreadsheet',
  xls: 'spreadsheet',
  ods: 'spreadsheet',
  tif: 'tiff',
  tiff: 'tiff',
  heic: 'heic',
  heif: 'heic',
  ttf: 'font',
  otf: 'font',
  woff: 'font',
  woff2: 'font',
  zip: 'zip',
  jar: 'zip',
  apk: 'zip',
}

const words = (text: string): ReadonlySet<string> => new Set(text.split(' '))

const RENDERED_TEXT_EXTENSIONS = words('md mdx html htm svg csv')

/** Neither a preview nor the text editor can show these; a download fetches them as bytes. */
const NEVER_PREVIEW_EXTENSIONS = words(
  'doc ppt pptx odt odp pages numbers key rtf epub ' +
    'tar gz tgz bz2 xz 7z rar avi mkv wmv flv psd ai sketch fig eot ' +
    'exe dll so dylib bin dmg iso class wasm o a pyc sqlite db parquet',
)

/** The lower-case text after the last dot of the last segment; ".env" gives "env", "Makefile" gives "". */
export const fileExtension = (path: string): string => {
  const name = path.slice(path.lastIndexOf('/') + 1)
  const dot = name.lastIndexOf('.')
  return dot < 0 ? '' : name.slice(dot + 1).toLowerCase()
}

export const isImageFile = (path: string): boolean => IMAGE_EXTENSIONS.has(fileExtension(path))
export const isSvgFile = (path: string): boolean => fileExtension(path) === 'svg'
export const isCsvFile = (path: string): boolean => fileExtension(path) === 'csv'
export const isPdfFile = (path: string): boolean => fileExtension(path) === 'pdf'
export const isRenderedTextFile = (path: string): boolean => RENDERED_TEXT_EXTENSIONS.has(fileExtension(path))
export const isNeverPreviewable = (path: string): boolean => NEVER_PREVIEW_EXTENSIONS.has(fileExtension(path))

export const mimeTypeForPath = (path: string): string | undefined => lookUp(MIME_TYPES, fileExtension(path))

/** An SVG shows as what is drawn from its text. */
export const previewKind = (path: string): PreviewKind | null => {
  const family = isSvgFile(path) ? undefined : mimeTypeForPath(path)?.split('/')[0]
  return family === 'image' || family === 'audio' || family === 'video'
    ? family
    : (lookUp(PREVIEW_KINDS, fileExtension(path)) ?? null)
}

export const isPreviewableFile = (path: string): boolean => previewKind(path) !== null

const SAMPLE_LENGTH = 8_000

/** Whether a text that was decoded from a file's bytes is no text after all. */
export const looksBinary = (text: string): boolean => {
  const sample = text.slice(0, SAMPLE_LENGTH)
  const undecodable = sample.split('\uFFFD').length - 1
  return sample.includes('\0') || undecodable > sample.length * 0.1
}

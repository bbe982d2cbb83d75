import { siX, siYoutube } from 'simple-icons'

const mark = (path: string) => () => (
  <svg aria-hidden viewBox="0 0 24 24" fill="currentColor" className="size-4">
    <path d={path} />
  </svg>
)

export const XMark = mark(siX.path)
export const YoutubeMark = mark(siYoutube.path)
/** No icon set may ship this one, so it is drawn here: a dot over a bar, and an n. */
export const LinkedinMark = mark(
  'M3 8.5h4V21H3zM5 2.7a2.2 2.2 0 1 1 0 4.4 2.2 2.2 0 0 1 0-4.4zM9.5 8.5h3.8v1.7c.7-1.2 2-2 3.8-2 3.4 0 4.9 2 4.9 5.6V21h-4v-6.4c0-1.8-.6-2.9-2.1-2.9-1.6 0-2.4 1.1-2.4 2.9V21h-4z',
)

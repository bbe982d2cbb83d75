/** How the shell's pages are laid out, and which of them stand on the main surface. */
export const pagePaddingClass = 'p-[1.5rem]'
const pageWidthClass = 'mx-auto w-full max-w-[80rem]'
/** What people read line by line, and write below it. */
export const conversationWidthClass = 'mx-auto w-full max-w-[54rem]'
export const pageContentClass = `${pageWidthClass} flex flex-col gap-[1.5rem]`
export const narrowPageContentClass =
  'mx-auto w-full max-w-[53rem] px-[1rem] pt-[1.25rem] pb-[3rem] sm:px-[1.5rem] sm:pt-[2rem] sm:pb-[4rem]'

const MAIN_SURFACE_PATHS = new Set([
  '/',
  '/getting-started',
  '/app/integrations',
  '/approvals',
  '/company-memory',
  '/flows',
  '/schedules',
  '/canvas',
  '/browsers',
  '/settings',
])

export const isMainSurfaceRoute = (path: string): boolean =>
  MAIN_SURFACE_PATHS.has(path) || /^\/(p|threads|topics|settings)\/|^\/skills\/./.test(path)

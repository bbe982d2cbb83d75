/** Class lists of texts, chips and navigation rows that several subsystems share. */
export const tinyTextClass = 'text-[0.625rem]'
const messageTextSizeClass = 'text-[0.9375rem]'
export const messageTextClass = `${messageTextSizeClass} leading-[1.6] text-foreground`
export const composerTextClass = `${messageTextSizeClass} leading-relaxed text-foreground`
export const headerTitleClass = 'text-[0.875rem] font-semibold'

export const mentionTextClass = 'font-semibold text-primary select-none cursor-default'
export const mentionLinkClass =
  'font-semibold text-primary select-none cursor-pointer underline underline-offset-2 hover:text-primary/80'

const chip = 'inline-flex gap-1 rounded-md border px-1.5 text-[0.8125rem] font-medium'

/** Stands on the line of the text around it, with or without an icon. */
const textChip = `${chip} items-baseline [&>svg]:self-center`

/** Links and references to files in text. */
export const linkChipClass = `${textChip} max-w-full min-w-0 border-border/50 bg-muted/50 text-primary cursor-pointer hover:border-border hover:bg-muted`

/** Browser tabs. */
export const mutedChipClass = `${textChip} max-w-[14rem] border-border/50 bg-muted select-none cursor-default`

const raisedChip = `${chip} items-center relative -top-[0.11em] h-[1.375rem] max-w-full align-middle text-foreground/95 select-none`

/** Connections, which can be opened. */
export const aiGradientChipClass = `${raisedChip} mention-chip-ai-gradient border-primary/20 hover:border-primary/40 cursor-pointer`
/** Skills and canvases. */
export const aiGradientChipStaticClass = `${raisedChip} mention-chip-ai-gradient border-primary/20 cursor-default`
/** The browser and its tabs. */
export const chromeGradientChipClass = `${raisedChip} mention-chip-chrome-gradient max-w-[12rem] cursor-default`

export const navItemActiveClass = 'bg-accent text-accent-foreground'
export const navItemIdleClass = 'text-foreground hover:bg-foreground/5'

/** People mean the line breaks that they type; those of agents only wrap their markdown. */
export const typedLinesClass =
  '[&_:is(p,li:not(:has(>:is(p,ul,ol,div,blockquote))))]:whitespace-pre-line [&_:is(p,li)_br]:hidden'

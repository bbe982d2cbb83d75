import { X } from 'lucide-react'
import { Dialog as Primitive } from 'radix-ui'
import type { ReactNode } from 'react'
import { cn } from './cn'
import { useDialogFocus } from './dialog-focus'
import { IconButton } from './icon-button'

const widths = { sm: 'max-w-100', md: 'max-w-130', lg: 'max-w-180', xl: 'max-w-240' }

interface FrameProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  /** For screen readers, where the content shows no title of its own. */
  title?: string
  isDescribed?: boolean
  /** Otherwise the focus starts on the dialog itself, in none of its fields. */
  focusesFields?: boolean
  /** What is written in it is sent by its buttons. */
  isForm?: boolean
  /** Where the key means something else first: prevent its default, and the dialog stays open. */
  onEscape?: (event: KeyboardEvent) => void
  /** Moves the dialog out of the middle. */
  veilClass?: string
  className?: string
  children?: ReactNode
}

/** What floats over the page until it is closed, and nothing in it. */
export function DialogFrame({
  open,
  onOpenChange,
  title,
  isDescribed = false,
  focusesFields = true,
  isForm = false,
  onEscape,
  veilClass,
  className,
  children,
}: FrameProps) {
  const { veil, content } = useDialogFocus(focusesFields, isForm)
  return (
    <Primitive.Root open={open} onOpenChange={onOpenChange}>
      <Primitive.Portal>
        <Primitive.Overlay
          {...veil}
          className={cn('veil grid grid-rows-1 place-items-center overflow-hidden p-4', veilClass)}
        >
          <Primitive.Content
            {...content}
            onEscapeKeyDown={onEscape}
            className={cn(
              'floating relative flex max-h-full w-full flex-col rounded-xl bg-surface-raised shadow-overlay outline-none',
              className,
            )}
            {...(isDescribed ? {} : { 'aria-describedby': undefined })}
          >
            {title && <Primitive.Title className="sr-only">{title}</Primitive.Title>}
            {children}
          </Primitive.Content>
        </Primitive.Overlay>
      </Primitive.Portal>
    </Primitive.Root>
  )
}

/** Comes last, so that the focus starts in the content. */
const CloseButton = () => (
  <Primitive.Close asChild>
    <IconButton label="Close" className="absolute top-3.5 right-3.5">
      <X />
    </IconButton>
  </Primitive.Close>
)

interface DialogProps extends Pick<
  FrameProps,
  'open' | 'onOpenChange' | 'focusesFields' | 'onEscape' | 'children'
> {
  title: string
  /** Stands before the title: a logo. */
  lead?: ReactNode
  description?: ReactNode
  /** Stands at the end of the title: what else can be done with the thing. */
  action?: ReactNode
  size?: keyof typeof widths
  /** The buttons at the end, the one that goes on last. */
  footer?: ReactNode
  /** The content brings its own padding and scrolls by itself. */
  flush?: boolean
}

export function Dialog({
  open,
  onOpenChange,
  title,
  lead,
  description,
  action,
  size = 'md',
  footer,
  flush,
  focusesFields,
  onEscape,
  children,
}: DialogProps) {
  return (
    <DialogFrame
      open={open}
      onOpenChange={onOpenChange}
      isDescribed={Boolean(description)}
      focusesFields={focusesFields}
      isForm={Boolean(footer)}
      onEscape={onEscape}
      className={widths[size]}
    >
      <header className="flex items-start gap-3 pt-4 pr-14 pb-3 pl-5">
        {lead}
        <div className="min-w-0 flex-1">
          <Primitive.Title className="text-md font-semibold">{title}</Primitive.Title>
          {description && (
            <Primitive.Description className="mt-0.5 text-muted-foreground">
              {description}
            </Primitive.Description>
          )}
        </div>
        {action}
      </header>
      <div
        className={cn(
          'min-h-0 flex-1 empty:hidden has-[>form:empty]:hidden',
          flush ? 'flex flex-col' : 'overflow-y-auto px-5 pt-1 pb-5',
        )}
      >
        {children}
      </div>
      {footer && (
        <footer className="flex flex-wrap items-center justify-end gap-2 border-t border-border px-5 py-3">
          {footer}
        </footer>
      )}
      <CloseButton />
    </DialogFrame>
  )
}

/** For a page that also stands by itself: it brings its own heading, and the title is for screen readers. */
export const BareDialog = ({ className, children, ...frame }: FrameProps & { title: string }) => (
  <DialogFrame {...frame} className={cn('overflow-y-auto bg-surface-main', className)}>
    {children}
    <CloseButton />
  </DialogFrame>
)

import { Globe, Lock, Search } from 'lucide-react'
import { type MouseEvent, type Ref, useRef, useState } from 'react'
import { Input } from '@/ui/input'

/** The new-tab page has an address too: the whole page, which says nothing to anybody. */
export const shownAddress = (url = ''): string =>
  url.startsWith('data:text/html') || url === 'about:blank' ? '' : url

interface AddressBarProps {
  ref?: Ref<HTMLInputElement>
  url: string | undefined
  onNavigate: (text: string) => void
}

/** Follows the page, except while somebody works in it. */
export function AddressBar({ ref, url, onNavigate }: AddressBarProps) {
  const [typed, setTyped] = useState<string | null>(null)
  const isFirstClick = useRef(false)
  /** What was asked for last, and on which page: until another one answers, Enter means the same once more. */
  const asked = useRef<{ text: string; from: string | undefined }>(undefined)
  const text = typed ?? shownAddress(url)
  const Icon = !text.trim() ? Search : url?.startsWith('https://') ? Lock : Globe

  const selectOnFirstClick = (event: MouseEvent<HTMLInputElement>) => {
    if (!isFirstClick.current) return
    isFirstClick.current = false
    event.preventDefault()
    event.currentTarget.select()
  }
  return (
    <form
      className="min-w-0 flex-1"
      onSubmit={(event) => {
        event.preventDefault()
        const last = typed === null && asked.current?.from === url ? asked.current : undefined
        const wanted = last?.text ?? text.trim()
        asked.current = { text: wanted, from: url }
        setTyped(null)
        if (wanted) onNavigate(wanted)
      }}
    >
      <Input
        ref={ref}
        value={text}
        icon={<Icon />}
        placeholder="Search or enter URL"
        aria-label="Address bar"
        inputMode="url"
        spellCheck={false}
        autoCapitalize="off"
        autoCorrect="off"
        autoComplete="off"
        onChange={({ target }) => setTyped(target.value)}
        onFocus={({ currentTarget }) => {
          setTyped(text)
          isFirstClick.current = true
          // Who types faster than the page draws keeps the first letters.
          requestAnimationFrame(() => currentTarget.value === text && currentTarget.select())
        }}
        onMouseUp={selectOnFirstClick}
        onBlur={() => {
          setTyped(null)
          isFirstClick.current = false
        }}
      />
    </form>
  )
}

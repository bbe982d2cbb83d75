/** A key or a combination of keys, as a hint beside what it does. */
export function Kbd({ children }: { children: string }) {
  return (
    <kbd className="inline-flex h-4.5 items-center rounded-sm border border-border px-1 font-sans text-2xs font-medium text-muted-foreground">
      {children}
    </kbd>
  )
}

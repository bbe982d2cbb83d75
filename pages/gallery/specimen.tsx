/*
 * Gives the gallery its frame: a titled chapter that can be linked to, and inside it one labelled
 * line for each sample.
 */
import type { ReactNode } from 'react'

export function Chapter({ title, children }: { title: string; children: ReactNode }) {
  // The id comes from the title: 'Text, icons and emoji' becomes 'text-icons-and-emoji', as a run
  // of other characters gives one hyphen. Renaming a chapter therefore breaks links to it.
  return (
    <section id={title.toLowerCase().replaceAll(/[^a-z]+/g, '-')} className="scroll-mt-16">
      <h2 className="mb-3 text-lg font-semibold">{title}</h2>
      <div className="divide-y divide-border rounded-xl border border-border bg-surface-main">{children}</div>
    </section>
  )
}

/** One piece with its name at the side. */
export function Specimen({ name, children }: { name: string; children: ReactNode }) {
  return (
    <div className="flex flex-wrap gap-x-6 gap-y-2 px-4 py-4">
      <code className="w-44 shrink-0 pt-1 font-mono text-xs text-muted-foreground">{name}</code>
      <div className="flex min-w-64 flex-1 flex-wrap items-start gap-3">{children}</div>
    </div>
  )
}

import { type ComponentProps, type ReactNode, useLayoutEffect, useRef } from 'react'
import { readStored, writeStored } from '@/core/page-storage'
import { SidebarSectionHeading } from '@/ui/sidebar-section-heading'
import { useWorkspaceKey } from '@/workspace/workspace-key'

interface RowsProps {
  /** Meanwhile the rows have the height that they had at last, so that the sections below don't move. */
  isLoading: boolean
  /** More rows than the section opens with, whose height says nothing about the next time. */
  showsAll?: boolean
  children: ReactNode
}

export type SidebarSectionProps = ComponentProps<typeof SidebarSectionHeading> & RowsProps

/** A part of the sidebar with rows of one kind, which its heading folds away. */
export function SidebarSection({ isLoading, showsAll, children, ...heading }: SidebarSectionProps) {
  return (
    <section aria-label={heading.title}>
      <SidebarSectionHeading {...heading} />
      {heading.open && (
        <Rows name={heading.title} isLoading={isLoading} showsAll={showsAll}>
          {children}
        </Rows>
      )}
    </section>
  )
}

function Rows({ name, isLoading, showsAll = false, children }: RowsProps & { name: string }) {
  const key = useWorkspaceKey(`orvel:sidebar-height:${name}`)
  const rows = useRef<HTMLDivElement>(null)
  const isMeasured = !isLoading && !showsAll
  useLayoutEffect(() => {
    if (!isMeasured) return undefined
    const observer = new ResizeObserver(([entry]) =>
      writeStored('localStorage', key, String(Math.round(entry!.contentRect.height))),
    )
    observer.observe(rows.current!)
    return () => observer.disconnect()
  }, [key, isMeasured])
  return (
    <div
      ref={rows}
      style={isLoading ? { minHeight: Number(readStored('localStorage', key)) || undefined } : undefined}
      className="flex flex-col gap-px"
    >
      {children}
    </div>
  )
}

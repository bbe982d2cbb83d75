import { EmptyState } from './states'

/** Stands at the place of a page that the application does not have yet. */
export const PageToCome = ({ name }: { name: string }) => (
  <section className="m-auto max-w-sm p-8 text-center">
    <h1 className="text-lg font-semibold">{name}</h1>
    <p className="mt-1 text-muted-foreground">This page isn't part of the application yet.</p>
  </section>
)

/** The same for what shows in a panel, a dialog or a popover. */
export const PanelToCome = ({ name }: { name: string }) => (
  <EmptyState title={name} description="This isn't part of the application yet." />
)

import { Dialog } from '@/ui/dialog'

export interface GlobalSearchDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
}

export function GlobalSearchDialog({ open, onOpenChange }: GlobalSearchDialogProps) {
  return (
    <Dialog open={open} onOpenChange={onOpenChange} title="Global Search">
      <p className="text-muted-foreground">Search isn’t part of the application yet.</p>
    </Dialog>
  )
}

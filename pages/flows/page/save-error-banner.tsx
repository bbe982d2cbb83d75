import { X } from 'lucide-react'
import { IconButton } from '@/ui/icon-button'
import { useFlowBuilderStore } from '../builder/flow-store'

export function SaveErrorBanner() {
  const error = useFlowBuilderStore((state) => state.saveError)
  const details = useFlowBuilderStore((state) => state.saveErrorDetails)
  if (!error) return null
  return (
    <div
      role="alert"
      className="flex items-start gap-3 border-b border-danger/30 bg-danger/10 px-4 py-2 text-sm"
    >
      <div className="min-w-0 flex-1 py-1">
        <p className="font-semibold">{error}</p>
        {details.length > 0 && (
          <ul className="list-disc pl-4">
            {details.map((detail) => (
              <li key={detail}>{detail}</li>
            ))}
          </ul>
        )}
      </div>
      <IconButton
        label="Dismiss error"
        onClick={() => useFlowBuilderStore.setState({ saveError: null, saveErrorDetails: [] })}
      >
        <X />
      </IconButton>
    </div>
  )
}

import { useLayoutStore } from '../layout-store'

export function WorkspaceRail() {
  const railWidth = useLayoutStore((state) => state.railWidth)
  return <nav aria-label="Workspaces" style={{ width: railWidth }} className="shrink-0" />
}

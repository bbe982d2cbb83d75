import { Outlet } from 'react-router'

/** The workspace's layout: the page of the current route, and nothing round it yet. */
export function Dashboard() {
  return (
    <div className="flex min-h-dvh flex-col">
      <Outlet />
    </div>
  )
}

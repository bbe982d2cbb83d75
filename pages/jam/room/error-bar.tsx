/**
 * Shows the given message as an alert, which screen readers announce.
 */
export const JamErrorBar = ({ error }: { error: string }) => (
  <p role="alert" className="shrink-0 bg-danger/12 px-4 py-1.5 text-center text-sm text-danger">
    {error}
  </p>
)

/** What went wrong, or what the user should know, above the fields of a dialog. */
export const GitDialogNotice = ({ text }: { text?: string | null | undefined }) =>
  text && (
    <p
      role="alert"
      className="rounded-lg border border-warning/30 bg-warning/5 px-3 py-2 text-sm wrap-anywhere"
    >
      {text}
    </p>
  )

/** A workspace of an account that was once signed in on this machine. */
export interface KnownWorkspace {
  readonly companyId: string
  readonly name: string
  readonly imageUrl: string | null
}

/**
 * What people have read is not to stay on the disk once they have signed out. Requests of our own say so themselves; those
 * of a package that has no setting for it are told here, by the address that they begin with.
 */
export function keepOffDisk(address: string): void {
  const fetch = window.fetch.bind(window)
  window.fetch = (resource, options) => {
    const isOfPackage = typeof resource === 'string' && resource.startsWith(`${address}/`)
    return fetch(resource, isOfPackage ? { ...options, cache: 'no-store' } : options)
  }
}

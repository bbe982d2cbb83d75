/** Whether a sign-in is completing in this page. While it is, loading screens say so. */
let isSigningIn = false

export const setSigningInMarker = (): void => {
  isSigningIn = true
}

export const clearSigningInMarker = (): void => {
  isSigningIn = false
}

export const hasSigningInMarker = (): boolean => isSigningIn

/** Offers to add a passkey after a sign-in with a password; there is nothing to offer yet. */
export const PasskeyOfferCard = () => null

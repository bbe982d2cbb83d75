/** Until the sign-in through the system browser stands, the desktop signs in with the same form. */
export { LoginPage as DesktopSignIn } from './login-page'

import { useThemeMode } from '@/core/theme/theme-mode'

/** Files of the deployment, which may bring its own. The square marks have no name, the full ones do. */
const LOGO_ASSETS = {
  logoSqTransparent500: '/logo-sq-transparent-500.png',
  logoSqTransparent150: '/logo-sq-transparent-150.png',
  logoSqWhite150: '/logo-sq-white-150.png',
  logoFullBlack: '/logo-full-black.png',
  logoFullWhite: '/logo-full-white.png',
} as const

/** The mark with the product's name, as the display mode needs it. */
export function FullLogo() {
  const { resolvedTheme } = useThemeMode()
  const { logoFullBlack, logoFullWhite } = LOGO_ASSETS
  return (
    <img
      src={resolvedTheme === 'dark' ? logoFullWhite : logoFullBlack}
      alt="Orvel"
      width={640}
      height={200}
      draggable={false}
      className="h-8 w-auto"
    />
  )
}

/** The mark alone. It decorates unless it is given a name. */
export function SquareLogo({ name = '', className }: { name?: string; className: string }) {
  const { resolvedTheme } = useThemeMode()
  const { logoSqWhite150, logoSqTransparent500 } = LOGO_ASSETS
  return (
    <img
      src={resolvedTheme === 'dark' ? logoSqWhite150 : logoSqTransparent500}
      alt={name}
      draggable={false}
      className={className}
    />
  )
}

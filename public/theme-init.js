// Applies the stored appearance before the first paint. A plain script: the page's policy refuses inline ones.
;(() => {
  const colorThemes = [
    'orvel',
    'blueprint',
    'deep-focus',
    'creative-spark',
    'power-up',
    'golden-horizon',
    'nordic-clarity',
    'city-lights',
  ]
  const legacyColorThemes = new Map([
    ['blame-game', 'blueprint'],
    ['existential-dread', 'deep-focus'],
    ['garlic-free-zone', 'creative-spark'],
    ['syntax-sugar-rush', 'power-up'],
    ['desert-oracle', 'golden-horizon'],
    ['fjord-chic', 'nordic-clarity'],
    ['ramen-run', 'city-lights'],
  ])
  const spacings = ['comfortable', 'cozy', 'compact']

  const stored = (key) => {
    try {
      return localStorage.getItem(key)
    } catch {
      return null // Storage is forbidden: the defaults hold.
    }
  }

  const root = document.documentElement
  const mode = stored('theme')
  // A hash that isn't empty wins over the path, so "#/jam/x" counts as a call window just as
  // "/jam/x" does. Such a window is dark whatever is stored.
  const isCallWindow = (location.hash.slice(1) || location.pathname).startsWith('/jam/')
  const followsSystem = mode !== 'dark' && mode !== 'light'
  root.classList.toggle(
    'dark',
    isCallWindow || (followsSystem ? matchMedia('(prefers-color-scheme: dark)').matches : mode === 'dark'),
  )

  const storedColor = stored('orvel-color-theme')
  // An old name is translated before the list is checked, so "ramen-run" ends as "city-lights",
  // while storage keeps the old name. With nothing stored, null finds no entry, falls through
  // unchanged, fails the check below and ends as "orvel".
  const color = legacyColorThemes.get(storedColor) ?? storedColor
  root.setAttribute('data-color-theme', colorThemes.includes(color) ? color : 'orvel')

  const spacing = stored('orvel-spacing-theme')
  root.setAttribute('data-spacing', spacings.includes(spacing) ? spacing : 'cozy')
})()

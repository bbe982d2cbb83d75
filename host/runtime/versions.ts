/** 1 when `a` is newer, -1 when `b` is. A release is newer than its own prereleases. */
export function compareVersions(a: string, b: string): 1 | 0 | -1 {
  const [left, right] = [readVersion(a), readVersion(b)]
  for (let place = 0; place < Math.max(left.numbers.length, right.numbers.length); place++) {
    // A missing place counts as 0, which makes 1.0 equal to 1.0.0.
    const difference = (left.numbers[place] ?? 0) - (right.numbers[place] ?? 0)
    if (difference !== 0) return difference > 0 ? 1 : -1
  }
  if (left.prerelease === right.prerelease) return 0
  if (!left.prerelease || !right.prerelease) return left.prerelease ? -1 : 1
  // Compared as text, so beta.10 comes before beta.9: '1' sorts below '9'.
  return left.prerelease > right.prerelease ? 1 : -1
}

function readVersion(text: string) {
  const [core = '', prerelease = ''] = text.trim().replace(/^v/i, '').split('-')
  // A part that doesn't begin with a number counts as 0.
  return { numbers: core.split('.').map((part) => Number.parseInt(part, 10) || 0), prerelease }
}

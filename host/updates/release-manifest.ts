/** `latest.json`: the newest release and its installers, for machines that can't replace the application. */
import type { Platform } from '../runtime/runtime'

export interface ReleaseManifest {
  version: string
  downloads?: { mac?: ReleaseAsset[]; windows?: ReleaseAsset[]; linux?: ReleaseAsset[] }
}

export interface ReleaseAsset {
  arch: string
  /** The installer's kind, such as "dmg", "exe", "AppImage" or "deb". */
  ext: string
  url: string
}

/** The installer for this machine, if the release has one. */
export function pickManifestAsset(
  { downloads }: ReleaseManifest,
  platform: Platform,
  arch: string,
): ReleaseAsset | undefined {
  if (platform === 'linux') {
    const assets = downloads?.linux ?? []
    // Whoever comes here installed a package, so a package is what they want.
    return assets.find(({ ext }) => ext === 'deb') ?? assets.find(({ ext }) => ext === 'AppImage')
  }
  const assets = { darwin: downloads?.mac, win32: downloads?.windows }[platform] ?? []
  return assets.find((asset) => asset.arch === arch) ?? assets[0]
}

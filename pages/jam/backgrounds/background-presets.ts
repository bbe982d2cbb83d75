/** The pictures that ship with the pages: "jam-backgrounds/<group>/<number>-<words>.jpg". */
import { capitalizeWords } from '@/core/capitalize'

interface BackgroundPreset {
  id: string
  name: string
  url: string
}

interface BackgroundPresetGroup {
  id: string
  label: string
  presets: readonly BackgroundPreset[]
}

/**
 * Keys are the paths of the files, values their URLs. Being eager, the list is complete as soon as
 * the module loads, so the groups below can be built without waiting.
 */
const files = import.meta.glob<string>('./jam-backgrounds/*/*.jpg', {
  query: '?url',
  import: 'default',
  eager: true,
})

/**
 * The order here is the order of the groups. Each id must equal the name of its folder, or the
 * group ends up empty and is dropped.
 */
const GROUPS = [
  { id: 'professional', label: 'Professional' },
  { id: 'cozy-home', label: 'Cozy home' },
  { id: 'nature', label: 'Nature' },
  { id: 'stylized', label: 'Stylized' },
]

/** "01-floating-shelf" is called "Floating Shelf". */
const presetName = (id: string): string => capitalizeWords(id.replace(/^\d+-/, '')) || id

export const backgroundPresetGroups: readonly BackgroundPresetGroup[] = GROUPS.map((group) => ({
  ...group,
  presets: Object.keys(files)
    .filter((path) => path.split('/').at(-2) === group.id)
    .sort()
    .map((path) => {
      // "./jam-backgrounds/nature/02-still-lake.jpg" belongs to "nature", gets the id
      // "02-still-lake" and is called "Still Lake".
      const id = path
        .split('/')
        .at(-1)!
        .replace(/\.jpg$/, '')
      return { id, name: presetName(id), url: files[path]! }
    }),
})).filter(({ presets }) => presets.length > 0)

/**
 * The id doesn't hold the group, so of two files with the same name in different groups only the
 * first is found.
 */
export const findBackgroundPreset = (id: string): BackgroundPreset | undefined =>
  backgroundPresetGroups.flatMap(({ presets }) => presets).find((preset) => preset.id === id)

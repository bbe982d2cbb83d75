/** The measures that the shell's columns and the pages tell each other. */
import { createAtomStore, withPersist } from '@/core/stores/atom-store'

interface LayoutState {
  railWidth: number
  /** Where the page begins; null without a sidebar. */
  leadWidth: number | null
  /** Of the panel at the right of the page; null without one. */
  panelWidth: number | null
  /** Whether changes of that width are animated. */
  panelEased: boolean
  /** The title bar's places for what belongs to the page and to the panel below them. */
  pageHost: HTMLElement | null
  panelHost: HTMLElement | null
  setRailWidth: (railWidth: number) => void
  setLeadWidth: (leadWidth: number | null) => void
  setPanelWidth: (panelWidth: number | null, panelEased?: boolean) => void
  setPageHost: (pageHost: HTMLElement | null) => void
  setPanelHost: (panelHost: HTMLElement | null) => void
}

export const useLayoutStore = createAtomStore<LayoutState>((set) => ({
  railWidth: 72,
  leadWidth: null,
  panelWidth: null,
  panelEased: false,
  pageHost: null,
  panelHost: null,
  setRailWidth: (railWidth) => set({ railWidth }),
  setLeadWidth: (leadWidth) => set({ leadWidth }),
  setPanelWidth: (panelWidth, panelEased = false) => set({ panelWidth, panelEased }),
  setPageHost: (pageHost) => set({ pageHost }),
  setPanelHost: (panelHost) => set({ panelHost }),
}))

interface RightPanelState {
  open: boolean
  /** For the pages that share it, while one is shown that doesn't. */
  openElsewhere?: boolean | undefined
  /** While the window has no room for it: whether it is there in one that has. */
  openWithRoom?: boolean | undefined
  width: number
  setOpen: (open: boolean) => void
  setWidth: (width: number) => void
}

/** The panel at the right of a page, shared by all pages that have one. */
export const useRightPanelStore = createAtomStore(
  withPersist<RightPanelState>(
    (set) => ({
      open: true,
      width: 320,
      setOpen: (open) => set({ open }),
      setWidth: (width) => set({ width }),
    }),
    {
      name: 'orvel:right-panel',
      partialize: ({ open, openElsewhere = open, openWithRoom = openElsewhere, width }) => ({
        open: openWithRoom,
        width,
      }),
    },
  ),
)

/** The channels section of the sidebar; other parts of the shell open it too. */
export const useChannelSectionStore = createAtomStore<{ open: boolean; showAll: boolean }>(() => ({
  open: true,
  showAll: false,
}))

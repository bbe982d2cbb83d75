/** The icon and the colour by which a project is recognised: chosen by its people, else picked by its id. */
import {
  BookOpen,
  Boxes,
  Briefcase,
  Bug,
  Building2,
  Calendar,
  ChartColumn,
  ClipboardList,
  Cloud,
  CodeXml,
  Compass,
  Cpu,
  CreditCard,
  Database,
  FileText,
  Flag,
  FlaskConical,
  Folder,
  FolderKanban,
  Globe,
  Handshake,
  Layers,
  LifeBuoy,
  Lightbulb,
  Mail,
  Megaphone,
  MessageSquare,
  Palette,
  Rocket,
  Scale,
  Server,
  ShieldCheck,
  ShoppingCart,
  Smartphone,
  Sparkles,
  SquareTerminal,
  Star,
  Store,
  Target,
  TrendingUp,
  User,
  Users,
  Wallet,
  Zap,
  type LucideIcon,
} from 'lucide-react'
import { capitalize } from '@/core/capitalize'
import type { Project } from '@/core/records'

/**
 * The text class is handed over whole, not built from the key, because Tailwind generates only
 * classes whose full names it finds in the source. The swatch brings its own colour, while the
 * tile takes the one around it.
 */
const projectColor = (key: string, text: string) => ({
  key,
  label: capitalize(key),
  /** For words and icons. */
  text,
  /** For a filled spot. */
  swatch: `${text} bg-current ring-current`,
  /** For the ground under an icon that has `text`. */
  tile: 'bg-current/12',
})

/**
 * projectVisual looks up meta.color among these keys. If a key is renamed or removed, projects
 * that have it stored fall back to the hue picked by their id.
 */
export const PROJECT_COLORS = [
  projectColor('blue', 'text-hue-blue'),
  projectColor('violet', 'text-hue-violet'),
  projectColor('pink', 'text-hue-pink'),
  projectColor('red', 'text-hue-red'),
  projectColor('orange', 'text-hue-orange'),
  projectColor('amber', 'text-hue-amber'),
  projectColor('green', 'text-hue-green'),
  projectColor('teal', 'text-hue-teal'),
  projectColor('slate', 'text-hue-slate'),
]

/**
 * Only the key is compared with meta.icon, so a label may differ from it, as "Company" does from
 * 'building'.
 */
export const PROJECT_ICONS: readonly { key: string; label: string; Icon: LucideIcon }[] = [
  { key: 'folder', label: 'Folder', Icon: Folder },
  { key: 'layers', label: 'Layers', Icon: Layers },
  { key: 'briefcase', label: 'Briefcase', Icon: Briefcase },
  { key: 'building', label: 'Company', Icon: Building2 },
  { key: 'rocket', label: 'Launch', Icon: Rocket },
  { key: 'target', label: 'Goal', Icon: Target },
  { key: 'flag', label: 'Milestone', Icon: Flag },
  { key: 'star', label: 'Star', Icon: Star },
  { key: 'zap', label: 'Automation', Icon: Zap },
  { key: 'sparkles', label: 'AI', Icon: Sparkles },
  { key: 'chart', label: 'Analytics', Icon: ChartColumn },
  { key: 'trending', label: 'Growth', Icon: TrendingUp },
  { key: 'wallet', label: 'Finance', Icon: Wallet },
  { key: 'card', label: 'Payments', Icon: CreditCard },
  { key: 'cart', label: 'Commerce', Icon: ShoppingCart },
  { key: 'store', label: 'Store', Icon: Store },
  { key: 'megaphone', label: 'Marketing', Icon: Megaphone },
  { key: 'handshake', label: 'Sales', Icon: Handshake },
  { key: 'users', label: 'People', Icon: Users },
  { key: 'scale', label: 'Legal', Icon: Scale },
  { key: 'code', label: 'Code', Icon: CodeXml },
  { key: 'terminal', label: 'Terminal', Icon: SquareTerminal },
  { key: 'database', label: 'Data', Icon: Database },
  { key: 'server', label: 'Infrastructure', Icon: Server },
  { key: 'cloud', label: 'Cloud', Icon: Cloud },
  { key: 'cpu', label: 'Hardware', Icon: Cpu },
  { key: 'bug', label: 'Bugs', Icon: Bug },
  { key: 'shield', label: 'Security', Icon: ShieldCheck },
  { key: 'phone', label: 'Mobile', Icon: Smartphone },
  { key: 'globe', label: 'Web', Icon: Globe },
  { key: 'book', label: 'Docs', Icon: BookOpen },
  { key: 'file', label: 'Document', Icon: FileText },
  { key: 'clipboard', label: 'Tasks', Icon: ClipboardList },
  { key: 'calendar', label: 'Planning', Icon: Calendar },
  { key: 'mail', label: 'Email', Icon: Mail },
  { key: 'message', label: 'Communication', Icon: MessageSquare },
  { key: 'lifebuoy', label: 'Support', Icon: LifeBuoy },
  { key: 'palette', label: 'Design', Icon: Palette },
  { key: 'lightbulb', label: 'Ideas', Icon: Lightbulb },
  { key: 'flask', label: 'Research', Icon: FlaskConical },
]

/**
 * The hash picks by position, so adding, removing or reordering entries changes the icon of
 * projects that have chosen none. Compass, Boxes and FolderKanban can't be chosen from
 * PROJECT_ICONS and come only from here.
 */
const AUTO_PROJECT_ICONS: readonly LucideIcon[] = [
  Globe,
  Target,
  Layers,
  Rocket,
  LifeBuoy,
  Compass,
  Boxes,
  FolderKanban,
]

/**
 * This has eight entries, as AUTO_PROJECT_ICONS does, and one hash indexes both. An automatic icon
 * therefore comes with the hue at the same position: Globe with blue, Target with fuchsia.
 */
export const AUTO_PROJECT_HUES = [
  'text-hue-blue',
  'text-hue-fuchsia',
  'text-hue-cyan',
  'text-hue-violet',
  'text-hue-orange',
  'text-hue-pink',
  'text-hue-indigo',
  'text-hue-teal',
]

/** The same number on every machine, so that what is picked by an id needs no storing. */
export function stringHash(text: string): number {
  let hash = 0
  // Math.imul gives a signed result, and >>> 0 brings the sum back to 0 or more, without which the
  // remainder in pickByHash could be negative. For 'ab' this goes 97, then 97 * 31 + 98 = 3105.
  for (let at = 0; at < text.length; at++) hash = (Math.imul(hash, 31) + text.charCodeAt(at)) >>> 0
  return hash
}

/**
 * The list must not be empty, since a remainder by 0 is NaN and finds no item. A hash of 3105 over
 * eight items gives index 1.
 */
export const pickByHash = <Item>(items: readonly Item[], hash: number): Item => items[hash % items.length]!

export function projectVisual({ id, is_personal, meta }: Pick<Project, 'id' | 'is_personal' | 'meta'>): {
  Icon: LucideIcon
  hueClass: string
} {
  const hash = stringHash(id)
  // Without meta, or with a key that isn't in the list, this is undefined and the pick by hash
  // steps in.
  const chosenIcon = PROJECT_ICONS.find(({ key }) => key === meta?.icon)?.Icon
  const chosenHue = PROJECT_COLORS.find(({ key }) => key === meta?.color)?.text
  // Icon and hue are settled separately: a personal project shows User whatever icon is stored,
  // yet keeps a chosen colour.
  return {
    Icon: is_personal ? User : (chosenIcon ?? pickByHash(AUTO_PROJECT_ICONS, hash)),
    hueClass: chosenHue ?? pickByHash(AUTO_PROJECT_HUES, hash),
  }
}

/** The glyph and tint by which a tool is known at a glance. */
import {
  AppWindow,
  Bot,
  Brain,
  Braces,
  Building2,
  CalendarClock,
  Camera,
  ClipboardCopy,
  ClipboardPaste,
  FileCode,
  FilePen,
  FileSearch,
  FileText,
  Folder,
  GitBranch,
  Globe,
  Grab,
  History,
  Image,
  Keyboard,
  LayoutGrid,
  type LucideIcon,
  MessageCircleQuestionMark,
  Monitor,
  MousePointer2,
  MousePointerClick,
  MoveVertical,
  Plug,
  ScanEye,
  Search,
  ShieldCheck,
  Sparkles,
  SquareTerminal,
  TextCursorInput,
  Timer,
  Type,
  Workflow,
  Wrench,
  X,
} from 'lucide-react'
import { mcpToolLogo, parseMcpToolName } from '@/core/integrations/mcp-names'
import { cn } from '@/ui/cn'
import { normalizeToolName } from '../engine/steps/tool-names'

/**
 * What the table stores per tool: the icon component and a finished class name, not the key of a
 * tint.
 */
interface ToolIcon {
  glyph: LucideIcon
  /** A text colour. */
  tint: string
}

/**
 * The class names are written out in full, since Tailwind finds classes by scanning the source
 * text and would miss names put together at run time. The keys give the table below a checked set
 * of tints.
 */
const tints = {
  sky: 'text-hue-sky/90',
  green: 'text-hue-green/90',
  amber: 'text-hue-amber/90',
  orange: 'text-hue-orange/90',
  cyan: 'text-hue-cyan/90',
  blue: 'text-hue-blue/90',
  violet: 'text-hue-violet/90',
  teal: 'text-hue-teal/90',
  pink: 'text-hue-pink/90',
  slate: 'text-hue-slate/90',
  fuchsia: 'text-hue-fuchsia/90',
  indigo: 'text-hue-indigo/90',
  muted: 'text-muted-foreground',
  primary: 'text-primary/80',
}

/**
 * Each row gives one glyph and tint to several tools, named in one string with single spaces
 * between them. Names have to be in the form that normalizeToolName returns, or the lookup won't
 * find them. Glyph and tint may repeat over several rows, but a name should stand in one row only,
 * since the last one would win. Among the tools for browser and computer, blue mostly marks the
 * former and violet the latter.
 */
const ICONS: readonly (readonly [glyph: LucideIcon, tint: keyof typeof tints, names: string])[] = [
  [FileText, 'sky', 'read'],
  [FilePen, 'green', 'write edit'],
  [SquareTerminal, 'amber', 'bash'],
  [GitBranch, 'orange', 'git_project'],
  [Search, 'cyan', 'grep'],
  [Search, 'blue', 'websearch web_search web-search'],
  [FileSearch, 'cyan', 'find_files'],
  [Folder, 'sky', 'list_dir'],
  [Globe, 'blue', 'webfetch web_fetch web-fetch browser navigate wait network_requests'],
  [Globe, 'blue', 'chrome_navigate chrome_wait'],
  [Globe, 'violet', 'computer_browser_eval computer_page'],
  [Brain, 'teal', 'search_memory search_facts'],
  [Image, 'pink', 'generate_image'],
  [Braces, 'slate', 'get_action_schema get_trigger_schema'],
  [Workflow, 'violet', 'flows create_flow update_flow get_flow list_flows'],
  [Sparkles, 'fuchsia', 'load_skill'],
  [CalendarClock, 'teal', 'schedules create_schedule list_schedules update_schedule delete_schedule'],
  [Building2, 'muted', 'workspace'],
  [MessageCircleQuestionMark, 'primary', 'ask'],
  [MessageCircleQuestionMark, 'blue', 'handle_dialog'],
  [Bot, 'indigo', 'dispatch_subagents'],
  [LayoutGrid, 'blue', 'list_tabs get_windows_and_tabs'],
  [LayoutGrid, 'violet', 'computer_list_apps computer_launch_app'],
  [AppWindow, 'blue', 'switch_tab chrome_switch_tab'],
  [AppWindow, 'violet', 'computer_list_windows computer_bring_to_front computer_set_window_frame'],
  [X, 'blue', 'close_tabs chrome_close_tabs'],
  [History, 'blue', 'go_back_or_forward chrome_go_back_or_forward'],
  [Camera, 'blue', 'screenshot chrome_screenshot'],
  [Camera, 'violet', 'computer_screenshot computer_get_desktop_state'],
  [Camera, 'violet', 'computer_get_recording_state computer_set_recording'],
  [FileCode, 'blue', 'get_web_content chrome_get_web_content file_upload evaluate'],
  [ScanEye, 'blue', 'read_page chrome_read_page find_on_page'],
  [ScanEye, 'violet', 'computer_get_window_state computer_get_accessibility_tree'],
  [ScanEye, 'violet', 'computer_zoom computer_verify_state'],
  [MousePointerClick, 'blue', 'click_element chrome_click_element'],
  [MousePointerClick, 'violet', 'computer_click computer_double_click computer_right_click'],
  [MousePointer2, 'blue', 'hover chrome_hover'],
  [MousePointer2, 'violet', 'computer_scroll computer_get_cursor_position'],
  [MousePointer2, 'violet', 'computer_set_agent_cursor_enabled computer_get_agent_cursor_state'],
  [MousePointer2, 'violet', 'computer_set_agent_cursor_motion computer_set_agent_cursor_theme'],
  [TextCursorInput, 'blue', 'fill_or_select chrome_fill_or_select'],
  [TextCursorInput, 'violet', 'computer_set_value'],
  [Keyboard, 'blue', 'keyboard chrome_keyboard'],
  [Keyboard, 'violet', 'computer_press_key computer_hotkey'],
  [MoveVertical, 'blue', 'scroll chrome_scroll console_messages'],
  [Grab, 'blue', 'drag_and_drop'],
  [Grab, 'violet', 'computer_drag computer_move_cursor'],
  [Monitor, 'violet', 'computer computer_get_screen_size'],
  [ShieldCheck, 'violet', 'computer_check_permissions'],
  [Type, 'violet', 'computer_type_text computer_type_text_chars'],
  [Timer, 'violet', 'computer_wait computer_start_session computer_end_session'],
  [Timer, 'violet', 'computer_escalate_session computer_get_session_state computer_replay_trajectory'],
  [ClipboardPaste, 'violet', 'computer_clipboard_read'],
  [ClipboardCopy, 'violet', 'computer_clipboard_write'],
  [Wrench, 'violet', 'computer_get_config computer_set_config'],
]

/**
 * Flattens the rows into one entry per name, once at load, so a render needs only a map lookup.
 * The row 'write edit' becomes two entries that share a glyph and a tint. A double space in a row
 * would add an entry for the empty name.
 */
const TOOL_ICON_TABLE: ReadonlyMap<string, ToolIcon> = new Map(
  ICONS.flatMap(([glyph, tint, names]) =>
    names.split(' ').map((name) => [name, { glyph, tint: tints[tint] }] as const),
  ),
)

/**
 * Stands in for computer tools without a row, so that a new one still looks like the rest of its
 * family.
 */
const otherComputerIcon: ToolIcon = { glyph: Monitor, tint: tints.violet }

const toolIconFor = (name: string | null | undefined): ToolIcon | undefined => {
  const tool = normalizeToolName(name)
  // An exact name goes before the prefix: computer_click gets its own pointer, while an unlisted
  // name such as computer_example gets the monitor. The plain name computer lacks the underscore
  // and relies on its row. Undefined leaves the choice of a fallback to the component.
  return TOOL_ICON_TABLE.get(tool) ?? (tool.startsWith('computer_') ? otherComputerIcon : undefined)
}

/**
 * The name is passed as the tool reported it; normalizing happens in the lookup, while the logo
 * and the MCP check get it unchanged.
 */
interface ToolStepIconProps {
  name: string | null | undefined
  /** The tint of a tool that has none of its own. */
  fallbackClassName?: string
}

export function ToolStepIcon({ name, fallbackClassName = tints.muted }: ToolStepIconProps) {
  // A logo of an integration goes before any glyph, so the table isn't consulted for such a tool.
  const logo = mcpToolLogo(name)
  // The empty alt marks the image as decoration, as aria-hidden does for the glyphs. The white
  // ground and the pixel of padding keep dark logos visible on a dark theme.
  if (logo) return <img src={logo} alt="" className="size-3.5 rounded-sm bg-white object-contain p-px" />
  const icon = toolIconFor(name)
  // Without an icon of its own, a tool whose name parses as an MCP name gets a plug, and any other
  // gets a wrench.
  const Glyph = icon?.glyph ?? (parseMcpToolName(name) ? Plug : Wrench)
  // The caller's fallback colour applies only to those last two cases; a tool from the table, or
  // one with the computer prefix, keeps its tint.
  return <Glyph aria-hidden className={cn('size-3.5', icon?.tint ?? fallbackClassName)} />
}

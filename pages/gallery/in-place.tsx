/*
 * Puts pieces of the kit side by side as a still picture of a chat workspace: a navigation column,
 * a conversation and a project column. The texts and rows are fixed in the markup, and the
 * handlers passed to rows and headings do nothing. The one thing that reacts through state here is
 * the choice of tab in the last column. The columns share no data, so each can be changed alone as
 * long as the widths still fit together.
 */
import {
  ArrowUp,
  ChevronDown,
  ChevronRight,
  Ellipsis,
  FileCode,
  FolderOpen,
  GitBranch,
  Hash,
  Layers,
  Lock,
  Plus,
  Shield,
  ShieldCheck,
  Sparkles,
  SquarePen,
} from 'lucide-react'
import { useState } from 'react'
import { UserAvatar } from '@/ui/avatar'
import { UnreadCount } from '@/ui/badge'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { ListRow } from '@/ui/list-row'
import { SidebarSectionHeading } from '@/ui/sidebar-section-heading'
import { Spinner } from '@/ui/spinner'
import { Tab, TabList, Tabs } from '@/ui/tabs'
import { headerTitleClass, messageTextClass, smallTextClass } from '@/ui/text-styles'

/**
 * One empty handler for the rows and section headings. The headings get a constant `open`, so a
 * toggle leaves their sections as they are.
 */
const nothing = () => {}

/** The pieces together, as a screen shows them. */
export function InPlace() {
  // The height is fixed and overflow is cut off, so a column that grows too tall is clipped
  // instead of stretching the page. The children stand from left to right in this order. Below
  // `md` only the conversation is left, from `md` the sidebar joins it, and from `lg` all three
  // show.
  return (
    <section
      id="in-place"
      aria-label="In place"
      className="flex h-140 overflow-hidden rounded-xl border border-border bg-surface-main"
    >
      <Sidebar />
      <Conversation />
      <Files />
    </section>
  )
}

/**
 * Goes through the forms a row can take: `trailing` holds a plain text, a spinner or a count, and
 * `unread` comes with a count or, as on Storefront, without one. Rows with `level={1}` belong to
 * the project above them and have no icon. "Faster checkout page" appears twice on purpose of
 * comparison, once pinned and selected, once as running under its project.
 */
function Sidebar() {
  // `hidden` takes the column out of the layout and `md:flex` brings it back, so `flex-col`
  // matters only from that width on. `shrink-0` holds the width when the conversation wants more
  // room.
  return (
    <div className="hidden w-64 shrink-0 flex-col border-r border-border bg-background p-2 md:flex">
      <div className="flex h-9 items-center justify-between pr-1 pl-2">
        <span className="flex items-center gap-2 text-md font-semibold">
          Northwind <ChevronDown />
        </span>
        <IconButton label="New message">
          <SquarePen />
        </IconButton>
      </div>
      <SidebarSectionHeading title="Pinned" open onToggle={nothing} />
      <ListRow icon={<GitBranch />} selected trailing="now" onClick={nothing}>
        Faster checkout page
      </ListRow>
      <SidebarSectionHeading
        title="Projects"
        open
        onToggle={nothing}
        action={{ label: 'New project', onClick: nothing }}
      />
      <ListRow
        icon={
          <span className="grid size-5 place-items-center rounded-md bg-hue-teal text-surface-main">
            <Layers className="size-3.5" />
          </span>
        }
        unread
        onClick={nothing}
      >
        Storefront
      </ListRow>
      <ListRow level={1} trailing={<Spinner label="Running" className="size-3.5" />} onClick={nothing}>
        Faster checkout page
      </ListRow>
      <ListRow level={1} unread trailing={<UnreadCount count={2} />} onClick={nothing}>
        Returns e-mail wording
      </ListRow>
      <ListRow level={1} trailing="3h" onClick={nothing}>
        Tax rates for 2027
      </ListRow>
      <SidebarSectionHeading
        title="Channels"
        open
        onToggle={nothing}
        action={{ label: 'New channel', onClick: nothing }}
      />
      <ListRow icon={<Hash />} unread trailing={<UnreadCount count={5} />} onClick={nothing}>
        launch
      </ListRow>
      <ListRow icon={<Hash />} onClick={nothing}>
        design
      </ListRow>
      <ListRow icon={<Lock />} onClick={nothing}>
        finance
      </ListRow>
    </div>
  )
}

/**
 * Stacks a header, one message with an approval card, and a message box. The middle part has
 * `flex-1` and takes the height that is left, which keeps the box at the bottom. The text in the
 * box is a paragraph and not an input, and the buttons have no handlers.
 */
function Conversation() {
  // `min-w-0` lets this column get narrower than its content. Without it a long title would not be
  // truncated but would push the files column out of the clipped frame. `mr-auto` on the title and
  // `ml-auto` on the send button take up the free space and move what follows to the right edge.
  // The send button has only an icon, so `aria-label` has to give it a name.
  return (
    <div className="flex min-w-0 flex-1 flex-col">
      <header className="flex h-11 shrink-0 items-center gap-2 border-b border-border px-4">
        <span className="text-muted-foreground">Storefront</span>
        <ChevronRight className="size-3.5" />
        <h2 className={`mr-auto truncate ${headerTitleClass}`}>Faster checkout page</h2>
        <Button>Commit & push</Button>
        <IconButton label="More">
          <Ellipsis />
        </IconButton>
      </header>
      <div className="flex flex-1 gap-3 px-6 py-4">
        <UserAvatar label="Orvel" isBot shape="rounded" />
        <div className="min-w-0 flex-1">
          <p className="flex items-baseline gap-2 font-semibold">
            Orvel <time className={`font-normal text-faint-foreground ${smallTextClass}`}>10:24</time>
          </p>
          <p className={messageTextClass}>
            Two thirds of the time went into the totals: they were counted once for each item. The page is
            ready in <strong>1.1 s</strong> instead of 4.0 s.
          </p>
          <div className="mt-3 flex gap-3 rounded-xl border border-border bg-surface-raised p-4 shadow-raised">
            <ShieldCheck className="mt-0.5" />
            <div>
              <p className="font-semibold">Approve: deploy a preview</p>
              <p className="text-muted-foreground">
                Orvel wants to publish the branch to the preview server.
              </p>
              <div className="mt-3 flex flex-wrap gap-2">
                <Button variant="primary">Approve</Button>
                <Button>Always allow</Button>
                <Button variant="ghost">Deny</Button>
              </div>
            </div>
          </div>
        </div>
      </div>
      <div className="mx-6 mb-4 rounded-xl border border-border-strong bg-surface-raised p-3 shadow-raised">
        <p className={messageTextClass}>Can you try the preview on your phone</p>
        <div className="mt-2 flex items-center gap-1">
          <IconButton label="Attach">
            <Plus />
          </IconButton>
          <Button variant="ghost" icon={<Sparkles />} className="px-2 font-normal">
            Thinking <ChevronDown className="size-3.5" />
          </Button>
          <Button variant="ghost" icon={<Shield />} className="px-2 font-normal">
            Ask first <ChevronDown className="size-3.5" />
          </Button>
          <Button variant="primary" aria-label="Send" icon={<ArrowUp />} className="ml-auto px-1.5" />
        </div>
      </div>
    </div>
  )
}

/**
 * The tabs are controlled from here, while the file rows stand outside `Tabs` and stay the same
 * whichever tab is chosen.
 */
function Files() {
  // Has to equal the `value` of one of the three tabs below, or none of them would match at the
  // start.
  const [tab, setTab] = useState('files')
  // Appears only from `lg`, later than the sidebar, so the conversation keeps its room on middle
  // widths. The letters at the end of the rows get their colour and font from the spans here, as
  // `trailing` takes any element.
  return (
    <div className="hidden w-64 shrink-0 border-l border-border bg-background lg:block">
      <Tabs value={tab} onValueChange={setTab}>
        <TabList label="Project" className="h-11 border-b border-border px-2">
          <Tab value="threads">Threads</Tab>
          <Tab value="files">Files</Tab>
          <Tab value="canvases">Canvases</Tab>
        </TabList>
      </Tabs>
      <div className="p-2">
        <ListRow icon={<FolderOpen />} onClick={nothing}>
          src
        </ListRow>
        <ListRow
          level={1}
          icon={<FileCode />}
          selected
          trailing={<span className="font-mono font-semibold text-warning">M</span>}
          onClick={nothing}
        >
          totals.ts
        </ListRow>
        <ListRow
          level={1}
          icon={<FileCode />}
          trailing={<span className="font-mono font-semibold text-success">A</span>}
          onClick={nothing}
        >
          totals.test.ts
        </ListRow>
      </div>
    </div>
  )
}

/*
 * Lets each kind of overlay be opened by hand: dialogs, menus, popovers, a tooltip, toasts and a
 * command list. The dialogs and the command list share one piece of state that names the open one,
 * while menus, popovers and the tooltip get no open state from here. Choosing something mostly
 * raises a toast, which proves that the handler ran. Nothing is saved or sent.
 */
import { Archive, Copy, FolderInput, Hash, Pencil, Pin, UserRound } from 'lucide-react'
import { useState } from 'react'
import { toast } from 'sonner'
import { playRead } from '@/core/query/testing'
import { AddFromListPopover } from '@/ui/add-from-list-popover'
import { Button } from '@/ui/button'
import {
  CommandDialog,
  CommandEmpty,
  CommandGroup,
  CommandInput,
  CommandItem,
  CommandList,
} from '@/ui/command'
import { ConfirmDialog } from '@/ui/confirm-dialog'
import { BareDialog, Dialog } from '@/ui/dialog'
import { Field } from '@/ui/field'
import { FormDialog } from '@/ui/form-dialog'
import { Input } from '@/ui/input'
import {
  ActionsMenu,
  ContextMenu,
  Menu,
  MenuCheckItem,
  MenuChoice,
  MenuChoices,
  MenuItem,
  MenuLabel,
  MenuSeparator,
  MenuSub,
} from '@/ui/menu'
import { PageHeader } from '@/ui/page-header'
import { Popover } from '@/ui/popover'
import { Tooltip } from '@/ui/tooltip'
import { Chapter, Specimen } from './specimen'

/**
 * The entries for three menus: the button menu, the actions menu and the context menu. Each place
 * renders its own copy with its own state, so muting in one leaves the other two unmuted. That
 * state lasts as long as the copy stays mounted.
 */
function RowMenu() {
  const [muted, setMuted] = useState(false)
  // Has to match the `value` of one of the choices, "all" or "mentions".
  const [level, setLevel] = useState('all')
  // Called while rendering, it returns the handler and shows nothing yet: `said('Pin')` gives a
  // function that raises the toast "Pin" once the entry is selected. `void` drops the id that
  // `toast` returns, so the handler returns nothing.
  const said = (what: string) => () => void toast(what)
  // A fragment, so that the entries become direct content of whichever menu holds them. "Copy
  // link" keeps its handler although it is disabled, to show that state on an otherwise ordinary
  // entry.
  return (
    <>
      <MenuItem icon={<Pencil />} onSelect={said('Rename')}>
        Rename
      </MenuItem>
      <MenuItem icon={<Pin />} onSelect={said('Pin')}>
        Pin
      </MenuItem>
      <MenuItem icon={<Copy />} disabled onSelect={said('Copy link')}>
        Copy link
      </MenuItem>
      <MenuSub icon={<FolderInput />} label="Move to">
        <MenuItem onSelect={said('Moved')}>Storefront</MenuItem>
        <MenuItem onSelect={said('Moved')}>Weekly numbers</MenuItem>
      </MenuSub>
      <MenuSeparator />
      <MenuCheckItem checked={muted} onCheckedChange={setMuted}>
        Mute
      </MenuCheckItem>
      <MenuLabel>Notify me about</MenuLabel>
      <MenuChoices value={level} onValueChange={setLevel}>
        <MenuChoice value="all">Every message</MenuChoice>
        <MenuChoice value="mentions">Mentions</MenuChoice>
      </MenuChoices>
      <MenuSeparator />
      <MenuItem icon={<Archive />} danger onSelect={said('Archive')}>
        Archive
      </MenuItem>
    </>
  )
}

/**
 * The content of the command list, apart from the field that searches it. `value` identifies an
 * entry and is separate from what is shown: Mina has the value "mina" but is written, and named in
 * the toast, with a capital.
 */
function Places() {
  return (
    <>
      <CommandEmpty>Nothing found. Try another word.</CommandEmpty>
      <CommandGroup label="Channels">
        <CommandItem value="launch" icon={<Hash />} trailing="2 unread" onSelect={() => toast('launch')}>
          launch
        </CommandItem>
        <CommandItem value="design" icon={<Hash />} onSelect={() => toast('design')}>
          design
        </CommandItem>
      </CommandGroup>
      <CommandGroup label="People">
        <CommandItem value="mina" icon={<UserRound />} onSelect={() => toast('Mina')}>
          Mina
        </CommandItem>
      </CommandGroup>
    </>
  )
}

/**
 * Every button sets the name of its overlay, and every overlay compares that name with its own.
 */
export function Overlays() {
  // One name instead of five flags, so two of these can't be open together. `undefined` means that
  // all are closed, which is also the start.
  const [open, setOpen] = useState<'dialog' | 'form' | 'bare' | 'confirm' | 'command'>()
  // Turns a name into an `onOpenChange` handler: `show('bare')(true)` sets "bare",
  // `show('bare')(false)` sets `undefined`. Closing doesn't check which one is open, so a late
  // `false` from one overlay would also close another opened in the meantime.
  const show = (which: typeof open) => (isOpen: boolean) => setOpen(isOpen ? which : undefined)
  // The form dialog takes no `open` and is mounted only while its name is set. Its input is
  // uncontrolled, so each opening starts again with "Shop team", whatever was typed before. Its
  // error is a fixed text and shows from the start, and submitting just closes it. The other
  // dialogs stay mounted and are told through `open`.
  return (
    <Chapter title="Overlays">
      <Specimen name="Dialog">
        <Button onClick={() => setOpen('dialog')}>Open a dialog</Button>
        <Dialog
          open={open === 'dialog'}
          onOpenChange={show('dialog')}
          title="New channel"
          description="Channels are where a team talks about one subject."
          footer={
            <>
              <Button onClick={() => setOpen(undefined)}>Cancel</Button>
              <Button variant="primary" onClick={() => setOpen(undefined)}>
                Create
              </Button>
            </>
          }
        >
          <Field label="Name" hint="Short and in lower case.">
            <Input placeholder="launch" />
          </Field>
        </Dialog>
      </Specimen>
      <Specimen name="FormDialog, BareDialog">
        <Button onClick={() => setOpen('form')}>Ask for something</Button>
        {open === 'form' && (
          <FormDialog
            title="New group"
            submitLabel="Create group"
            isBusy={false}
            error="There is a group of this name."
            onSubmit={() => setOpen(undefined)}
            onClose={() => setOpen(undefined)}
          >
            <Field label="Name">
              <Input defaultValue="Shop team" />
            </Field>
          </FormDialog>
        )}
        <Button onClick={() => setOpen('bare')}>Open a page</Button>
        <BareDialog
          open={open === 'bare'}
          onOpenChange={show('bare')}
          title="Sample page"
          className="max-w-150 p-6"
        >
          <PageHeader title="Sample page" description="It also stands by itself." />
        </BareDialog>
      </Specimen>
      <Specimen name="ConfirmDialog">
        <Button onClick={() => setOpen('confirm')}>Delete the flow</Button>
        <ConfirmDialog
          open={open === 'confirm'}
          onOpenChange={show('confirm')}
          title='Delete "Weekly numbers"?'
          description="Its runs and their history go too. This can't be undone."
          confirmLabel="Delete"
          danger
          onConfirm={async () => {
            // Keeps the promise pending for 800 ms, long enough to see how the dialog looks while
            // it waits for an answer.
            await new Promise((resolve) => setTimeout(resolve, 800))
            // Confirming ends in a rejection each time, which shows the failure path of the
            // dialog. Nothing in this handler clears the open name, so closing is left to
            // `onOpenChange`. The message is written for the person who reads it, not for a log.
            throw new Error('The flow is running. Stop it first.')
          }}
        />
      </Specimen>
      <Specimen name="Menu, ActionsMenu, ContextMenu">
        <Menu trigger={<Button>Arrange</Button>}>
          <RowMenu />
        </Menu>
        <ActionsMenu label="Actions for Storefront">
          <RowMenu />
        </ActionsMenu>
        <ContextMenu items={<RowMenu />}>
          <div className="grid h-16 w-64 place-items-center rounded-lg border border-dashed border-border-strong text-muted-foreground">
            Secondary click here
          </div>
        </ContextMenu>
      </Specimen>
      <Specimen name="Popover, AddFromListPopover, Tooltip">
        <Popover label="Share" trigger={<Button>Share</Button>}>
          <p className="font-semibold">Share this canvas</p>
          <p className="mt-1 text-muted-foreground">Everyone in the workspace can open it.</p>
        </Popover>
        <AddFromListPopover
          compact
          label="Add project"
          searchPlaceholder="Search projects"
          emptyText="No projects to add."
          query={playRead()}
          name="projects"
          options={[
            { id: 'shop', name: 'Storefront' },
            { id: 'numbers', name: 'Weekly numbers' },
          ]}
          onSelect={(id) => toast(id)}
        />
        <Tooltip label="Opens in a new window">
          <Button>Rest here</Button>
        </Tooltip>
      </Specimen>
      <Specimen name="Toaster">
        <Button
          onClick={() => toast.success('Run started', { action: { label: 'View run', onClick: () => {} } })}
        >
          Success
        </Button>
        <Button
          onClick={() => toast.error("Couldn't start the run", { description: 'The flow has no trigger.' })}
        >
          Failure
        </Button>
        <Button onClick={() => toast.loading('Uploading lighthouse.json')}>Loading</Button>
      </Specimen>
      <Specimen name="CommandDialog">
        <Button onClick={() => setOpen('command')}>Go to…</Button>
        <CommandDialog
          label="Go to"
          description="Pages of the workspace."
          filter
          open={open === 'command'}
          onOpenChange={show('command')}
        >
          <CommandInput placeholder="Go to…" />
          <CommandList>
            <Places />
          </CommandList>
        </CommandDialog>
      </Specimen>
    </Chapter>
  )
}

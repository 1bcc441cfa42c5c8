/*
 * Shows four kinds of overlay, each behind its own button: a form, an overfull dialog, a question
 * before deleting, and a drawer. No open state is passed in, so each overlay is left to manage its
 * own through its trigger and close parts. The role field is shared by the form and the drawer,
 * which puts a list that floats inside something that already floats.
 */
import { useId } from 'react'
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
  AlertDialogTrigger,
} from '@/components/ui/AlertDialog'
import { Button } from '@/components/ui/Button'
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from '@/components/ui/Dialog'
import { Drawer, DrawerContent, DrawerDescription, DrawerTitle, DrawerTrigger } from '@/components/ui/Drawer'
import { Input } from '@/components/ui/Input'
import { Label } from '@/components/ui/Label'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '@/components/ui/Select'
import type { KitSection } from '../kitSection'
import { LONG_TEXT, Specimen } from '../Specimen'

/**
 * Each text is key, value and label of its option, so no two may be the same.
 */
const ROLES = ['Host', 'Co-host', 'Speaker', 'Guest']

/**
 * Used in two overlays, so the id comes from useId and not from a fixed string. The default must
 * be one of ROLES: a value without a matching item would leave the trigger with no role to show.
 */
function RoleField() {
  const id = useId()
  // The id goes on the trigger, since that is the element people focus and press; the label then
  // names it.
  return (
    <div className="flex flex-col gap-2">
      <Label htmlFor={id}>Role</Label>
      <Select defaultValue="Speaker">
        <SelectTrigger id={id}>
          <SelectValue />
        </SelectTrigger>
        <SelectContent>
          {ROLES.map((role) => (
            <SelectItem key={role} value={role}>
              {role}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
    </div>
  )
}

/**
 * asChild hands the trigger's behavior to the Button instead of wrapping it. Without it there
 * would be a button inside a button, which is not valid HTML.
 */
function InviteDialog() {
  const id = useId()
  // Cancel closes because DialogClose wraps it; no handler is needed. The address field has its
  // own id, apart from the one RoleField makes for itself.
  return (
    <Dialog>
      <DialogTrigger asChild>
        <Button variant="outline">A dialog with a form</Button>
      </DialogTrigger>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>Invite to the stage</DialogTitle>
          <DialogDescription>They get a link by e-mail and can join from a browser.</DialogDescription>
        </DialogHeader>
        <div className="flex flex-col gap-2">
          <Label htmlFor={id}>E-mail</Label>
          <Input id={id} type="email" placeholder="ada@example.com" />
        </div>
        <RoleField />
        <DialogFooter>
          <DialogClose asChild>
            <Button variant="ghost">Cancel</Button>
          </DialogClose>
          <Button>Send invite</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

/**
 * A long title and 14 long paragraphs make the content taller than most windows. Nothing here sets
 * a height or a scroll area, so this shows what DialogContent does by itself. The index can serve
 * as key because the list never changes order or length.
 */
function LongDialog() {
  return (
    <Dialog>
      <DialogTrigger asChild>
        <Button variant="outline">A dialog that is far too full</Button>
      </DialogTrigger>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{LONG_TEXT}</DialogTitle>
          <DialogDescription>It scrolls inside.</DialogDescription>
        </DialogHeader>
        {Array.from({ length: 14 }, (_, index) => (
          <p key={index} className="text-sm text-muted-foreground">
            {LONG_TEXT}
          </p>
        ))}
        <DialogFooter>
          <DialogClose asChild>
            <Button>Done</Button>
          </DialogClose>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

/**
 * Uses the alert parts, which have a named cancel and a named action. The buttons say what
 * happens, "Keep it" and "Delete event", so the answer is clear without reading the question
 * again, and only the deleting one looks destructive.
 */
function DeleteDialog() {
  return (
    <AlertDialog>
      <AlertDialogTrigger asChild>
        <Button variant="outline">A question</Button>
      </AlertDialogTrigger>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>Delete “Spring release”?</AlertDialogTitle>
          <AlertDialogDescription>
            Its page, 1,284 registrations and the recording go with it. This cannot be undone.
          </AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel>Keep it</AlertDialogCancel>
          <AlertDialogAction variant="destructive">Delete event</AlertDialogAction>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}

/**
 * Title and description stand directly in the content, without the header part the dialogs use.
 * The padding is on the inner box, so it applies to the field and the button alone.
 */
function ShareDrawer() {
  return (
    <Drawer>
      <DrawerTrigger asChild>
        <Button variant="outline">A drawer</Button>
      </DrawerTrigger>
      <DrawerContent>
        <DrawerTitle>Share the stage</DrawerTitle>
        <DrawerDescription>On phones this stands where a menu would.</DrawerDescription>
        <div className="flex flex-col gap-4 p-4">
          <RoleField />
          <Button>Copy link</Button>
        </div>
      </DrawerContent>
    </Drawer>
  )
}

/**
 * The four triggers share one row. Open and close them in turn to check that the focus comes back
 * to the right button.
 */
function Dialogs() {
  return (
    <Specimen name="Escape closes, the focus returns to where it was">
      <InviteDialog />
      <LongDialog />
      <DeleteDialog />
      <ShareDrawer />
    </Specimen>
  )
}

/**
 * 410 places it in the floating group, after the content sections.
 */
export const section: KitSection = {
  id: 'dialogs',
  title: 'Dialogs and drawers',
  about: 'For one decision at a time. Lists opened inside stay inside.',
  order: 410,
  Content: Dialogs,
}

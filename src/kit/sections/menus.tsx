/*
 * Shows what opens from a button, namely menus, a popover and a tooltip, next to a searchable list
 * that is open from the start. EventMenu, LongMenu and QualityPopover each bring their own trigger
 * and content, and Menus only places them. The one value kept in React state is the reminders
 * checkbox inside EventMenu. The menu entries and list items have no handlers of their own, so
 * choosing one changes no data.
 */
import { Copy, Ellipsis, Info, Pencil, Settings2, Trash2, UserPlus } from 'lucide-react'
import { useId, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import {
  Command,
  CommandEmpty,
  CommandGroup,
  CommandInput,
  CommandItem,
  CommandList,
} from '@/components/ui/Command'
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { Input } from '@/components/ui/Input'
import { Label } from '@/components/ui/Label'
import { Popover, PopoverContent, PopoverTrigger } from '@/components/ui/Popover'
import { Tooltip, TooltipContent, TooltipTrigger } from '@/components/ui/Tooltip'
import type { KitSection } from '../kitSection'
import { LONG_TEXT, Specimen, SpecimenGrid } from '../Specimen'

function EventMenu() {
  // Kept out here rather than in the menu's content, so the choice does not depend on that content
  // staying mounted while the menu is closed. It starts checked, and each toggle comes back
  // through onCheckedChange.
  const [reminders, setReminders] = useState(true)
  // One menu with many kinds of entry: plain, disabled, nested, checkable, inset and destructive.
  // The trigger shows only an icon that is hidden from screen readers, so aria-label is what gives
  // the button a name. The inset entry has no icon and stands below the checkbox entry it belongs
  // to.
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant="outline" size="icon" aria-label="More">
          <Ellipsis aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start">
        <DropdownMenuLabel>Spring release</DropdownMenuLabel>
        <DropdownMenuItem>
          <Pencil aria-hidden /> Edit
        </DropdownMenuItem>
        <DropdownMenuItem disabled>
          <Copy aria-hidden /> Duplicate
        </DropdownMenuItem>
        <DropdownMenuSub>
          <DropdownMenuSubTrigger>
            <UserPlus aria-hidden /> Invite
          </DropdownMenuSubTrigger>
          <DropdownMenuSubContent>
            <DropdownMenuItem>Speaker</DropdownMenuItem>
            <DropdownMenuItem>Producer</DropdownMenuItem>
          </DropdownMenuSubContent>
        </DropdownMenuSub>
        <DropdownMenuSeparator />
        <DropdownMenuCheckboxItem checked={reminders} onCheckedChange={setReminders}>
          Send reminders
        </DropdownMenuCheckboxItem>
        <DropdownMenuItem inset>Reminder text</DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuItem variant="destructive">
          <Trash2 aria-hidden /> Delete event
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

function LongMenu() {
  // The ml-auto pushes the button to the far side of its row, which tries out align="end" close to
  // an edge. Array.from counts from 0, so the label adds 1 and the entries run from Entry 1 to
  // Entry 12. The index is good enough as a key because the list never changes order or length.
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant="outline" className="ml-auto">
          Twelve
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="w-48">
        {Array.from({ length: 12 }, (_, index) => (
          <DropdownMenuItem key={index}>Entry {index + 1}</DropdownMenuItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

function QualityPopover() {
  // Ties the label to its field. A fixed id would clash as soon as two of these popovers stood on
  // one page.
  const id = useId()
  // The field is uncontrolled: 4500 is only its first value, and what is typed is not read
  // anywhere here. inputMode asks touch devices for a number keyboard but does not keep other
  // characters out.
  return (
    <Popover>
      <PopoverTrigger asChild>
        <Button variant="outline">
          <Settings2 aria-hidden /> Quality
        </Button>
      </PopoverTrigger>
      <PopoverContent className="flex flex-col gap-3">
        <p className="text-sm font-semibold">Stream quality</p>
        <Label htmlFor={id}>Bitrate</Label>
        <Input id={id} defaultValue="4500" inputMode="numeric" />
      </PopoverContent>
    </Popover>
  )
}

function Menus() {
  // The searchable list covers its edge cases in two groups: a disabled person, and an entry far
  // too long for its row. That long entry has the short value "long" of its own, so it is not
  // identified by its text, and its span is cut off by truncate. CommandEmpty holds the words for
  // a search without a match.
  return (
    <SpecimenGrid>
      <Specimen name="Menu, popover, tooltip">
        <EventMenu />
        <QualityPopover />
        <Tooltip>
          <TooltipTrigger asChild>
            <Button variant="ghost" size="icon" aria-label="About this event">
              <Info aria-hidden />
            </Button>
          </TooltipTrigger>
          <TooltipContent>About this event</TooltipContent>
        </Tooltip>
        <LongMenu />
      </Specimen>
      <Specimen name="A list to search in">
        <Card className="w-full">
          <Command label="People">
            <CommandInput placeholder="Search people" />
            <CommandList>
              <CommandEmpty>Nobody by that name.</CommandEmpty>
              <CommandGroup heading="On stage">
                <CommandItem>Ada Lovelace</CommandItem>
                <CommandItem>Grace Hopper</CommandItem>
              </CommandGroup>
              <CommandGroup heading="Backstage">
                <CommandItem disabled>Alan Turing</CommandItem>
                <CommandItem value="long">
                  <span className="truncate">{LONG_TEXT}</span>
                </CommandItem>
              </CommandGroup>
            </CommandList>
          </Command>
        </Card>
      </Specimen>
    </SpecimenGrid>
  )
}

export const section: KitSection = {
  id: 'menus',
  title: 'Menus and lists',
  about: 'They open where they were asked for, and close when that place scrolls away.',
  order: 400,
  Content: Menus,
}

/*
 * Opens a dialog where typed words filter a list of commands and Enter or a click runs one.
 * Places, launches and rooms come from usePaletteCommands, records from useRecordCommands, and
 * searchCommands filters them together. PaletteSearch holds the query and lives inside the
 * dialog's content, so the query starts from what frameState has as typedAhead when that content
 * mounts. Choosing a row closes the overlay first and then runs the command.
 */
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { openAskOxa } from '@/assistant/chat/openAskOxa'
import { useOxaStatus } from '@/assistant/chat/useOxaStatus'
import { OxaOrb } from '@/assistant/face/OxaOrb'
import { Command, CommandEmpty, CommandInput, CommandItem, CommandList } from '@/components/ui/Command'
import { Dialog, DialogContent, DialogTitle } from '@/components/ui/Dialog'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { useConsoleAccess } from '../../access/WorkspaceProvider'
import { useLaunchSession } from '../../launch/useLaunchSession'
import { useRecentRooms } from '../../launch/useRecentRooms'
import { useConsoleAddress } from '../../navigation/useConsoleAddress'
import { useOpenNavItem } from '../../navigation/useOpenNavItem'
import { closeOverlay, focusOpener, frameState, openOverlay, useOverlayDialog } from '../frameState'
import { Eyebrow, KeyHint } from '../marks'
import { buildPaletteCommands, searchCommands, type PaletteCommand } from './paletteCommands'
import { useRecordCommands } from './useRecordCommands'

/**
 * Limits the rows drawn, not the matches counted: with 20 matches, 14 rows appear and the footer
 * still says 20.
 */
const MAX_ROWS = 14

/**
 * Gathers what needs hooks, so that buildPaletteCommands can stay a plain function of its
 * arguments.
 */
function usePaletteCommands(): PaletteCommand[] {
  const navigate = useNavigate()
  const actions = {
    openItem: useOpenNavItem(),
    openTab: useConsoleAddress().setConsoleTab,
    openPath: (path: string) => void navigate(path),
    launch: useLaunchSession(),
    // Swaps the palette for another overlay. This relies on choose closing before it runs:
    // closeOverlay names no overlay, so a later call could shut the one opened here.
    joinRoom: () => openOverlay('launch'),
  }
  return buildPaletteCommands(useConsoleAccess(), useRecentRooms(), actions, useRoomTranslation())
}

/** The first row while something is typed: Enter hands the words to the assistant. */
function AskOxaRow({ text }: { text: string }) {
  const t = useRoomTranslation()
  // The hook stands first in the condition so that it runs on every render, with or without text.
  if (!useOxaStatus().enabled || !text) return null
  const ask = () => {
    closeOverlay()
    openAskOxa({ text, send: true })
  }
  return (
    <CommandItem value="ask-oxa" className="min-h-10 cursor-pointer gap-3 rounded-lg px-3" onSelect={ask}>
      <OxaOrb still size={20} className="-mx-0.5" />
      <span className="flex-1 truncate">{t('Ask Oxa: {text}', { text })}</span>
      <KeyHint>↵</KeyHint>
    </CommandItem>
  )
}

function PaletteSearch() {
  const t = useRoomTranslation()
  // The function form reads typedAhead once, on mount. From then on the input alone changes the
  // query.
  const [query, setQuery] = useState(() => frameState.get().typedAhead)
  const commands = usePaletteCommands()
  const records = useRecordCommands()
  // Records join in only once something other than spaces is typed; until then the list holds just
  // the commands. The hook above is called either way, so the records may already be loaded by the
  // first key.
  const matches = searchCommands(query.trim() ? [...commands, ...records] : commands, query)
  const choose = ({ run }: PaletteCommand) => {
    closeOverlay()
    run()
  }
  // The list's own filter is off because matches is filtered already. It would compare the typed
  // words with each row's value, which is an id here, and hide rows that searchCommands found.
  return (
    <Command shouldFilter={false} loop label={t('Command palette')} className="min-h-0">
      <CommandInput
        value={query}
        onValueChange={setQuery}
        placeholder={t('Type a command, search...')}
        className="h-14 md:text-base"
      />
      <CommandList className="max-h-none min-h-0 scroll-py-2 p-2">
        <CommandEmpty className="wrap-anywhere">{t('No matches for "{query}"', { query })}</CommandEmpty>
        <AskOxaRow text={query.trim()} />
        {matches.slice(0, MAX_ROWS).map((command) => {
          const { label, meta, kind, icon: Icon } = command
          // A record brings its own id, as several can share a name. Other commands get one from
          // their texts: kind "Action", label "New Event" and no meta give "Action New Event "
          // with a space at the end. It serves as React key and as the value by which the list
          // tells rows apart.
          const id = command.id ?? [kind, label, meta].join(' ')
          return (
            <CommandItem
              key={id}
              value={id}
              className="min-h-10 cursor-pointer gap-3 rounded-lg px-3"
              onSelect={() => choose(command)}
            >
              <Icon aria-hidden className="text-muted-foreground" />
              <span className="flex-1 truncate">{label}</span>
              {meta && (
                <span className="max-w-40 truncate text-xs text-muted-foreground max-sm:hidden">{meta}</span>
              )}
              <Eyebrow>{kind}</Eyebrow>
            </CommandItem>
          )
        })}
      </CommandList>
      <div className="flex items-center gap-2 border-t px-4 py-2.5 text-xs text-muted-foreground">
        <KeyHint>ESC</KeyHint>
        <span className="pointer-coarse:hidden">{t('close')}</span>
        <span role="status" className="ml-auto">
          {matches.length === 1 ? t('1 match') : t('{count} matches', { count: matches.length })}
        </span>
      </div>
    </Command>
  )
}

/** Finds a section, a launch, an action, or a room, session, lead or recording by typing. */
export function ConsoleCommandPalette() {
  const t = useRoomTranslation()
  // The title is there for screen readers only, and as the dialog has no description,
  // aria-describedby is explicitly undefined.
  return (
    <Dialog {...useOverlayDialog('palette')}>
      <DialogContent
        closeButton={false}
        aria-describedby={undefined}
        onCloseAutoFocus={focusOpener}
        overlayClassName="backdrop-blur-sm"
        className="mt-[15dvh] flex max-h-[70dvh] w-[90%] max-w-160 flex-col gap-0 overflow-hidden p-0"
      >
        <DialogTitle className="sr-only">{t('Command palette')}</DialogTitle>
        <PaletteSearch />
      </DialogContent>
    </Dialog>
  )
}

/*
 * Lets the person choose one source of a pending pick, and answers the pick with its id and the
 * wish for sound. The sources come from the pick, while tab, selected id and sound switch are
 * local state. The selected source is looked up at each render among those of the open tab, so a
 * refresh or a change of tab can leave none. Submitting the form shares the selection, a double
 * press shares its own card, and Cancel answers null.
 */
import { RefreshCw, ScreenShare, Volume2 } from 'lucide-react'
import { useCallback, useEffect, useState, type FormEvent } from 'react'
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import {
  STUDIO_DIALOG_PRIMARY_BUTTON_STYLE,
  STUDIO_DIALOG_SECONDARY_BUTTON_STYLE,
} from '@/components/ui/studioDialog'
import { Switch } from '@/components/ui/Switch'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import type { ScreenShareSource } from '@/lib/platform/desktopBridge'
import {
  chooseScreenShareSource,
  refreshScreenShareSources,
  type PendingScreenSharePick,
} from '@/lib/platform/screenSharePicks'
import { PickerHeading } from './PickerHeading'
import { ScreenShareSourceCard } from './ScreenShareSourceCard'

type Kind = ScreenShareSource['kind']

/**
 * Sets the order of the tabs. Each kind also needs its entry in TABS.
 */
const KINDS: readonly Kind[] = ['screen', 'window']
const TABS = {
  screen: { label: text('Screens'), empty: text('No screens showed up. Press refresh to look again.') },
  window: {
    label: text('Windows'),
    empty: text('No other windows are open. Open the app you want to show, and it appears here.'),
  },
}

/** Also refreshes when the person comes back from opening the window that they want to show. */
function RefreshButton() {
  const t = useTranslation()
  const [isRefreshing, setIsRefreshing] = useState(false)
  // Serves both the button and the focus listener. It stays the same function across renders, so
  // the effect below subscribes once instead of at every change of isRefreshing.
  const refresh = useCallback(() => {
    setIsRefreshing(true)
    void refreshScreenShareSources().then(() => setIsRefreshing(false))
  }, [])
  useEffect(() => {
    window.addEventListener('focus', refresh)
    // Without this, returning to the page would go on refreshing after the picker has closed.
    return () => window.removeEventListener('focus', refresh)
  }, [refresh])
  const label = t('Refresh the list')
  return (
    <Button
      type="button"
      variant="ghost"
      size="icon"
      title={label}
      aria-label={label}
      disabled={isRefreshing}
      onClick={refresh}
    >
      <RefreshCw aria-hidden className={cn(isRefreshing && 'motion-safe:animate-spin')} />
    </Button>
  )
}

/**
 * The grid holds the value and shows this box only when the pick offers system sound.
 */
function SoundBox({ isOn, onChange }: { isOn: boolean; onChange: (isOn: boolean) => void }) {
  const t = useTranslation()
  return (
    <label className="flex items-center gap-3 rounded-xl border border-white/10 bg-white/4 px-4 py-3">
      <Volume2 aria-hidden className="size-5 shrink-0 text-muted-foreground" />
      <span className="flex-1 text-sm font-medium">
        {t('Share computer sound')}
        <span className="block text-xs font-normal text-muted-foreground">
          {t('Everything your computer plays, except this meeting.')}
        </span>
      </span>
      <Switch aria-label={t('Share computer sound')} checked={isOn} onCheckedChange={onChange} />
    </label>
  )
}

/** The screens and windows of one pick. */
export function ScreenShareSourceGrid({
  pick,
}: {
  /**
   * Narrows the type to picks that carry sources, which this grid reads without a check.
   */
  pick: Extract<PendingScreenSharePick, { sources: unknown }>
}) {
  const t = useTranslation()
  const sourcesOf = (kind: Kind) => pick.sources.filter((source) => source.kind === kind)
  // Only a wish for a window opens the window tab; any other type starts with the screens. The
  // wish is read once, so later renders leave the person's tab alone.
  const [tab, setTab] = useState<Kind>(pick.shareType === 'window' ? 'window' : 'screen')
  // The first screen is selected in advance, so Share works at once. On the window tab nothing is,
  // and the person has to choose. An empty list of screens gives undefined as well.
  const [selectedId, setSelectedId] = useState(tab === 'screen' ? sourcesOf('screen')[0]?.id : undefined)
  const [sharesSound, setSharesSound] = useState(true)
  const shown = sourcesOf(tab)
  // Looked up rather than stored: when a refresh drops the selected window, find gives undefined
  // and Share is disabled. The id itself stays, so going back to the other tab brings its
  // selection back.
  const selected = shown.find(({ id }) => id === selectedId)

  // The switch starts out on even where it is not shown, so systemAudio has to agree: false with
  // true gives shareAudio false.
  const share = ({ id }: ScreenShareSource) =>
    chooseScreenShareSource({ sourceId: id, shareAudio: pick.systemAudio && sharesSound })
  const submit = (event: FormEvent) => {
    // Otherwise the browser would send the form itself and load the page anew.
    event.preventDefault()
    if (selected) share(selected)
  }
  // Screens go by their place in the list, not by name: the second of two is "Screen 2", a lone
  // one "Entire screen". The index must therefore be that of the shown list.
  const labelOf = ({ name }: ScreenShareSource, index: number) => {
    if (tab === 'window') return name || t('Untitled window')
    return shown.length > 1 ? t('Screen {number}', { number: index + 1 }) : t('Entire screen')
  }

  return (
    <form className="flex min-h-0 flex-col gap-4" onSubmit={submit}>
      <PickerHeading icon={ScreenShare} title={t('Choose what to share')}>
        {t('Everyone in the meeting sees it the moment you press Share.')}
      </PickerHeading>
      <Tabs value={tab} className="flex min-h-0 flex-col" onValueChange={(kind) => setTab(kind as Kind)}>
        <div className="flex items-center justify-between">
          <TabsList>
            {KINDS.map((kind) => (
              <TabsTrigger key={kind} value={kind}>
                {t(TABS[kind].label)}{' '}
                <span className="text-xs tabular-nums opacity-70">{sourcesOf(kind).length}</span>
              </TabsTrigger>
            ))}
          </TabsList>
          <RefreshButton />
        </div>
        <TabsContent value={tab} tabIndex={-1} className="-mx-1 mt-3 h-80 overflow-y-auto p-1">
          {shown.length === 0 ? (
            <p className="grid h-full place-items-center px-6 text-center text-sm text-muted-foreground">
              {t(TABS[tab].empty)}
            </p>
          ) : (
            <div
              role="group"
              aria-label={t(TABS[tab].label)}
              className={cn('grid grid-cols-2 gap-3', shown.length > 2 && 'sm:grid-cols-3')}
            >
              {shown.map((source, index) => (
                <ScreenShareSourceCard
                  key={source.id}
                  source={source}
                  label={labelOf(source, index)}
                  selected={source === selected}
                  onSelect={() => setSelectedId(source.id)}
                  onShare={() => share(source)}
                />
              ))}
            </div>
          )}
        </TabsContent>
      </Tabs>
      {pick.systemAudio && <SoundBox isOn={sharesSound} onChange={setSharesSound} />}
      <DialogFooter>
        <Button
          type="button"
          variant="ghost"
          className={STUDIO_DIALOG_SECONDARY_BUTTON_STYLE}
          onClick={() => chooseScreenShareSource(null)}
        >
          {t('Cancel')}
        </Button>
        <Button type="submit" disabled={!selected} className={cn(STUDIO_DIALOG_PRIMARY_BUTTON_STYLE, 'px-8')}>
          {t('Share')}
        </Button>
      </DialogFooter>
    </form>
  )
}

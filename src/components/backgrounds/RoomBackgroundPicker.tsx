/*
 * Shows what can stand behind a person and passes each choice to the `background` object, which
 * holds the selection, the room's images and their errors. The picker itself remembers only which
 * collection was opened. After mounting it asks for a check, and then renders a note, nothing, or
 * the full panel with plain choices, own pictures and a tabbed grid. The buttons that select
 * something take their pressed state and handler from `chooses`, so a single rule decides what is
 * marked.
 */
import { Ban, Check, Play } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import {
  BACKGROUND_BROWSER_MESSAGE,
  backgroundKey,
  GRAPHICS_ACCELERATION_MESSAGE,
  toProxiedBackgroundUrl,
  type BackgroundChoice,
} from './backgroundChoice'
import { BackgroundProblem } from './BackgroundProblem'
import { BACKGROUND_COLLECTIONS, BACKGROUND_SWATCHES } from './catalog'
import { OwnBackgrounds } from './OwnBackgrounds'
import type { RoomBackground } from './useRoomBackground'

const ROOM_IMAGES = 'room'
/**
 * The ring follows aria-pressed, so what is seen and what a screen reader announces come from the
 * same value.
 */
const MARKED = 'aria-pressed:ring-2 aria-pressed:ring-ring aria-pressed:ring-offset-2 ring-offset-popover'

export interface RoomBackgroundPickerProps {
  background: RoomBackground
  canUpload?: boolean | undefined
  /** The camera is applying a choice. */
  pending?: boolean | undefined
  /** Why the camera could not apply the choice, as a sentence to translate. */
  error?: string | undefined
  /**
   * False removes the tab with the id 'animated'. The other collections are not searched for
   * videos.
   */
  animated?: boolean
  /** The caller says itself that graphics acceleration is missing. */
  explained?: boolean
}

/** The properties of a button that selects `choice`. */
const chooses = (background: RoomBackground, choice: BackgroundChoice | null) => ({
  type: 'button' as const,
  'aria-pressed': backgroundKey(choice) === backgroundKey(background.choice),
  // The pressed state above compares keys and not objects, so a choice that was loaded anew is
  // still recognised as the selected one. A null choice takes the same path and belongs to the
  // "None" button.
  onClick: () => background.select(choice),
})

/**
 * Without a need for graphics acceleration, the browser itself is given as the reason. Otherwise
 * the steps to turn acceleration on are shown, and `explained` leaves out only the sentence that
 * says what is missing.
 */
function UnavailableNote({ needsGraphics, explained }: { needsGraphics: boolean; explained: boolean }) {
  const t = useTranslation()
  if (!needsGraphics) return <Alert severity="info">{t(BACKGROUND_BROWSER_MESSAGE)}</Alert>
  return (
    <Alert severity="info">
      {!explained && <p className="mb-2">{t(GRAPHICS_ACCELERATION_MESSAGE)}</p>}
      {t(
        'Turn on “Use graphics acceleration when available” in your browser settings, then restart your browser. If it’s already on or your browser doesn’t show that setting, try the latest Chrome or Edge on this computer or another one.',
      )}
    </Alert>
  )
}

/**
 * In these buttons the result of `chooses` is spread last, so its type, pressed state and handler
 * win over a property of the same name set before it.
 */
function PlainChoices({ background }: { background: RoomBackground }) {
  const t = useTranslation()
  return (
    <div className="flex flex-wrap items-center gap-2.5">
      <Button variant="outline" size="sm" className={MARKED} {...chooses(background, null)}>
        <Ban />
        {t('None')}
      </Button>
      {background.offeredBackground && (
        <Button
          variant="outline"
          size="sm"
          className={MARKED}
          {...chooses(background, background.offeredBackground)}
        >
          {t('Use room background')}
        </Button>
      )}
      {BACKGROUND_SWATCHES.map((swatch) => (
        <button
          key={swatch.color}
          title={t(swatch.name)}
          aria-label={t('{name} backdrop', { name: t(swatch.name) })}
          className={cn('focus-ring size-8 rounded-full border border-input pointer-coarse:size-11', MARKED)}
          style={{ background: swatch.color }}
          {...chooses(background, swatch)}
        />
      ))}
    </div>
  )
}

function Scene({
  background,
  item,
  name,
}: {
  background: RoomBackground
  item: BackgroundChoice
  name: string
}) {
  // Kept in a variable because the pressed state is needed twice: on the button itself and to
  // decide whether the check mark is drawn.
  const button = chooses(background, item)
  return (
    <button {...button} className="focus-ring group flex min-w-0 flex-col gap-1.5 rounded-lg text-left">
      <span className="relative block aspect-video overflow-hidden rounded-lg bg-muted ring-ring ring-offset-popover group-aria-pressed:ring-2 group-aria-pressed:ring-offset-2">
        <img
          alt=""
          loading="lazy"
          src={toProxiedBackgroundUrl(item.thumb ?? item.url ?? '')}
          className="size-full object-cover transition-transform duration-300 motion-safe:group-hover:scale-105"
        />
        {item.type === 'video' && (
          <Play
            aria-hidden
            className="absolute bottom-1.5 left-1.5 size-3.5 fill-white text-white drop-shadow"
          />
        )}
        {button['aria-pressed'] && (
          <Check
            aria-hidden
            className="absolute top-1.5 right-1.5 size-5 rounded-full bg-primary p-1 text-primary-foreground"
          />
        )}
      </span>
      <span className="truncate text-xs text-muted-foreground group-aria-pressed:text-foreground">
        {name}
      </span>
    </button>
  )
}

interface CollectionProps {
  background: RoomBackground
  collectionId: string
  /**
   * Changes only the hint in an empty collection; the upload itself is offered elsewhere in the
   * panel.
   */
  canAdd: boolean
}

function Collection({ background, collectionId, canAdd }: CollectionProps) {
  const t = useTranslation()
  // When no built-in collection has this id, `builtIn` is undefined and the room's own images are
  // listed. The same value later decides how the names are treated.
  const builtIn = BACKGROUND_COLLECTIONS.find(({ id }) => id === collectionId)?.items
  const items = builtIn ?? background.backgrounds
  // Names in the catalog are sentences to translate, while the name of a room image is shown as it
  // was given. A room image without a name is counted from one: the item at index 2 becomes "Room
  // image 3".
  const nameOf = ({ name = '' }: BackgroundChoice, index: number) =>
    builtIn ? t(name) : name || t('Room image {number}', { number: index + 1 })
  // Built-in scenes wait for `ready` too, so until then each tab shows the loading text.
  if (background.ready && items.length > 0)
    return (
      <div className="grid grid-cols-2 gap-3 @lg:grid-cols-4">
        {items.map((item, index) => (
          <Scene key={item.url} background={background} item={item} name={nameOf(item, index)} />
        ))}
      </div>
    )
  // The panel shows this error with a way to reload below the tabs, so a hint that the collection
  // is merely empty would contradict it.
  if (background.ready && background.error) return null
  const emptyText = canAdd
    ? t('Add your own image, or explore the collections.')
    : t('Pick a scene from the collections above.')
  return (
    <p className="rounded-xl border border-dashed px-4 py-8 text-center text-sm text-muted-foreground">
      {background.ready ? emptyText : t('Loading your backgrounds…')}
    </p>
  )
}

/** Where a person chooses what stands behind them. */
export function RoomBackgroundPicker(props: RoomBackgroundPickerProps) {
  const { background, canUpload = false, pending, error, animated = true, explained = false } = props
  const t = useTranslation()
  const { roomId } = background
  // An upload carries the id of its room. Where uploading is allowed but there is no id yet, the
  // panel asks the person to save the room first.
  const canAdd = canUpload && roomId !== ''
  // Null until the person opens a tab or adds a picture. Until then the tab is worked out on each
  // render: a guest starts on 'office' and moves to the room images once the list has any. After
  // that the person's own choice stays.
  const [opened, setOpened] = useState<string | null>(null)
  // The effect event calls the check of the latest render without being a dependency, so the check
  // runs on mounting and not again for each new `background` object.
  const check = useEffectEvent(background.check)
  useEffect(() => check(), [])

  // The early returns stand below the hooks, because React needs the same hooks in the same order
  // on each render, and these values can change between renders.
  if (background.unavailable)
    return <UnavailableNote needsGraphics={background.needsGraphics} explained={explained} />
  // Neither reported as unavailable nor supported: nothing is shown, not even a note.
  if (!background.supported) return null

  const collections = [
    { id: ROOM_IMAGES, label: text('Room images') },
    ...BACKGROUND_COLLECTIONS.filter(({ id }) => animated || id !== 'animated'),
  ]
  // Guests can't add room images, so an empty collection of those would be no use to them.
  const collectionId = opened ?? (canAdd || background.backgrounds.length > 0 ? ROOM_IMAGES : 'office')
  // Switches to the room images so that the new picture is in view whichever tab was open. It runs
  // within the try block of OwnBackgrounds, so if adding throws, the tab stays as it is and the
  // failure is worded there.
  const add = (record: unknown) => {
    background.add(record)
    setOpened(ROOM_IMAGES)
  }
  // OwnBackgrounds is keyed by the room, so a change of room mounts it anew and drops a prompt or
  // failure that belonged to the last one. Only the current collection has a content panel, so the
  // scenes of the other tabs are not rendered.
  return (
    <section className="@container flex flex-col gap-4">
      <header className="flex items-start justify-between gap-3">
        <div>
          <h3 className="text-sm font-semibold">{t('Background')}</h3>
          <p className="text-xs text-muted-foreground">{t('Make this room your own.')}</p>
        </div>
        <p role="status" className="flex items-center gap-1.5 text-xs text-muted-foreground">
          {pending && <Spinner className="size-3.5" />}
          {pending && t('Applying…')}
        </p>
      </header>
      <PlainChoices background={background} />
      {canAdd && <OwnBackgrounds key={roomId} roomId={roomId} revision={background.revision} onAdd={add} />}
      {canUpload && !canAdd && (
        <p className="text-xs text-muted-foreground">{t('Save the room first to add your own images.')}</p>
      )}
      <Tabs value={collectionId} onValueChange={setOpened}>
        <TabsList aria-label={t('Background collections')} className="w-full gap-0">
          {collections.map(({ id, label }) => (
            <TabsTrigger key={id} value={id} className="grow px-2 text-xs">
              {t(label)}
            </TabsTrigger>
          ))}
        </TabsList>
        <TabsContent value={collectionId} tabIndex={-1}>
          <Collection background={background} collectionId={collectionId} canAdd={canAdd} />
        </TabsContent>
      </Tabs>
      {error && <BackgroundProblem message={error} retry={background.retry} />}
      {background.error && <BackgroundProblem message={background.error} retry={background.reload} />}
    </section>
  )
}

/*
 * Draws three playable miniatures of the Studio: device buttons, elements that pop up on the
 * stage, and grid layouts. Each demo keeps its choice in its own React state, builds a stage from
 * it and hands stage, caption and buttons to the shared Demo frame. The buttons are controlled:
 * they report a click, and the demo's new state comes back to them as props. Nothing is saved, so
 * a demo starts over whenever it is mounted again.
 */
import {
  ChartBar,
  MessageSquare,
  Mic,
  MicOff,
  MonitorUp,
  User,
  Users,
  Video,
  VideoOff,
  type LucideIcon,
} from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { Button } from '@/components/ui/Button'
import { fillSentence } from '@/lib/language/fillSentence'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'

/** Small likenesses of the Studio to play with. None of them touches a device. */

const Demo = ({
  stage,
  caption,
  children,
}: {
  stage: ReactNode
  /**
   * Sits in a polite live region, so a caption that changes after a click is read out without
   * interrupting.
   */
  caption: ReactNode
  children: ReactNode
}) => (
  <div className="flex flex-col gap-4 rounded-2xl border bg-card p-4 shadow-float">
    <div className="dark relative grid aspect-video overflow-hidden rounded-xl bg-stage p-2 text-white">
      {stage}
    </div>
    <div className="flex justify-center gap-2">{children}</div>
    <p aria-live="polite" className="text-center text-xs text-muted-foreground">
      {caption}
    </p>
  </div>
)

/**
 * Takes its size from the grid around it; min-h-0 lets it shrink below its icon's height, so that
 * rows fit the fixed 16:9 stage instead of overflowing it.
 */
const Tile = ({ className }: { className?: string }) => (
  <div
    className={cn(
      'grid min-h-0 place-items-center rounded-lg bg-white/7 motion-safe:animate-fade-in',
      className,
    )}
  >
    <User aria-hidden className="size-10 rounded-full bg-brand-gradient p-2.5" />
  </div>
)

/**
 * One of several buttons that share the row evenly. The chosen look hangs on aria-pressed, so what
 * is seen and what a screen reader hears can't drift apart.
 */
const Choice = ({
  isChosen,
  onChoose,
  children,
}: {
  isChosen: boolean
  onChoose: () => void
  children: ReactNode
}) => (
  <Button
    variant="outline"
    aria-pressed={isChosen}
    className="h-auto min-w-0 flex-1 flex-col gap-1 px-1 py-2.5 aria-pressed:border-primary aria-pressed:bg-primary/12"
    onClick={onChoose}
  >
    {children}
  </Button>
)

interface ToggleProps {
  label: string
  isOn: boolean
  onChange: (isOn: boolean) => void
  Icon: LucideIcon
  /** With this icon, "off" is highlighted; without it, "on". */
  OffIcon?: LucideIcon
}

/**
 * Holds no state: a click passes the opposite of isOn to onChange, and the look changes once the
 * parent passes the new value back.
 */
function Toggle({ label, isOn, onChange, Icon, OffIcon }: ToggleProps) {
  // Without an OffIcon the same icon serves both states, and only the button's variant tells them
  // apart. The capital letter is needed for JSX to treat the variable as a component.
  const Shown = isOn ? Icon : (OffIcon ?? Icon)
  // A microphone that is off has an OffIcon and turns 'destructive'; screen sharing that is off
  // has none and stays 'outline', since off is its normal state.
  const looks = OffIcon
    ? ({ on: 'outline', off: 'destructive' } as const)
    : ({ on: 'default', off: 'outline' } as const)
  return (
    <Button
      size="icon"
      variant={isOn ? looks.on : looks.off}
      aria-label={label}
      aria-pressed={isOn}
      className="size-12 rounded-full"
      onClick={() => onChange(!isOn)}
    >
      <Shown aria-hidden className="size-5" />
    </Button>
  )
}

/**
 * Microphone and camera start on, sharing starts off. Only the camera's state reaches the stage;
 * the other two show on their own buttons.
 */
export function ControlsDemo() {
  const t = useTranslation()
  const [isMicOn, setIsMicOn] = useState(true)
  const [isCameraOn, setIsCameraOn] = useState(true)
  const [isSharing, setIsSharing] = useState(false)
  const Camera = isCameraOn ? Video : VideoOff
  const stage = (
    <div className="flex flex-col items-center justify-center gap-3 rounded-lg bg-white/7 font-medium">
      <Camera
        aria-hidden
        className={cn('size-16 rounded-full p-4.5', isCameraOn ? 'bg-brand-gradient' : 'bg-white/10')}
      />
      {isCameraOn ? t('Camera On') : t('Camera Off')}
    </div>
  )
  return (
    <Demo stage={stage} caption={t('Click the buttons to try the controls!')}>
      <Toggle label={t('Microphone')} isOn={isMicOn} onChange={setIsMicOn} Icon={Mic} OffIcon={MicOff} />
      <Toggle
        label={t('Camera')}
        isOn={isCameraOn}
        onChange={setIsCameraOn}
        Icon={Video}
        OffIcon={VideoOff}
      />
      <Toggle label={t('Share screen')} isOn={isSharing} onChange={setIsSharing} Icon={MonitorUp} />
    </Demo>
  )
}

/**
 * The names are translated at render, because the translation hook can't run at module level. They
 * also serve as React keys, so they must differ from each other.
 */
const ELEMENTS = [
  { name: text('Poll'), Icon: ChartBar },
  { name: text('Chat'), Icon: MessageSquare },
  { name: text('Participants'), Icon: Users },
]

export function ElementsDemo() {
  const t = useTranslation()
  // Holds the entry of ELEMENTS itself, or null for an empty stage. Entries are compared by
  // identity, which works because the list is created once, outside the component.
  const [chosen, setChosen] = useState<(typeof ELEMENTS)[number] | null>(null)
  // The notice is keyed by name, so going from Poll to Chat mounts a new one and plays its
  // entrance again. The translated sentence keeps its {element} placeholder until fillSentence
  // puts the bold name there, wherever the language wants it.
  const stage = (
    <>
      <Tile />
      {chosen && (
        <p
          key={chosen.name}
          role="status"
          className="absolute inset-x-5 bottom-5 flex items-center gap-3 rounded-lg border bg-popover p-3 motion-safe:animate-rise"
        >
          <chosen.Icon aria-hidden className="size-5 text-primary" />
          <span>
            {fillSentence(t('You activated {element}!'), { element: <strong>{t(chosen.name)}</strong> })}
          </span>
        </p>
      )}
    </>
  )
  return (
    <Demo
      stage={stage}
      caption={
        chosen
          ? t('In your studio, elements appear on your stage in real-time')
          : t('Pick one to put it on stage')
      }
    >
      {ELEMENTS.map((element) => (
        <Choice
          key={element.name}
          isChosen={element === chosen}
          onChoose={() => setChosen(element === chosen ? null : element)}
        >
          <element.Icon aria-hidden />
          {t(element.name)}
        </Choice>
      ))}
    </Demo>
  )
}

/**
 * Has a name of its own so that LayoutsDemo can start with this very object. The pressed button is
 * found by identity, so an equal copy would leave none pressed.
 */
const GALLERY = { name: text('Gallery'), hint: '2x2', tiles: 4, grid: 'grid-cols-2' }
/**
 * Tile count and grid classes must agree. For Speaker, the first of 4 tiles spans all 3 columns
 * and the other 3 fill the second row, at a height ratio of 3 to 1.
 */
const LAYOUTS = [
  GALLERY,
  {
    name: text('Speaker'),
    hint: '1+3',
    tiles: 4,
    grid: 'grid-cols-3 grid-rows-[3fr_1fr] *:first:col-span-3',
  },
  { name: text('Side by Side'), hint: '1+1', tiles: 2, grid: 'grid-cols-2' },
]

export function LayoutsDemo() {
  const t = useTranslation()
  const [chosen, setChosen] = useState<(typeof LAYOUTS)[number]>(GALLERY)
  // The key rebuilds the whole grid on a change of layout, so that every tile fades in. Without
  // it, going from 4 tiles to 2 would reuse the first two as they are.
  const stage = (
    <div key={chosen.name} className={cn('grid min-h-0 gap-2', chosen.grid)}>
      {Array.from({ length: chosen.tiles }, (_, tile) => (
        <Tile key={tile} />
      ))}
    </div>
  )
  return (
    <Demo stage={stage} caption={t('Click to preview different layouts for your video sessions')}>
      {LAYOUTS.map((layout) => (
        <Choice key={layout.name} isChosen={layout === chosen} onChoose={() => setChosen(layout)}>
          {t(layout.name)}
          <span className="text-xs font-normal text-muted-foreground">{layout.hint}</span>
        </Choice>
      ))}
    </Demo>
  )
}

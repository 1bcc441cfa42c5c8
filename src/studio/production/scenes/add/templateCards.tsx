/*
 * Draws the cards from which a scene template is picked. Both cards are toggle buttons that hold
 * no state: the parent passes `isChosen` and hears of a click through `onChoose`. They share one
 * heading, which translates the template's name and description and lets each card add its own
 * badges, and they show canvases as thumbnails.
 */
import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { Badge } from '@/components/ui/Badge'
import { useTranslation } from '@/lib/language/translate'
import { SceneCanvasThumbnail } from '../canvas/SceneCanvasThumbnail'
import type { ScenePack } from '../templates/scenePacks'
import type { SceneStarter } from '../templates/sceneStarters'

interface CardProps<Template> {
  template: Template
  /**
   * Drawn as it comes, without translation, unlike the template's own words.
   */
  category: string
  isChosen: boolean
  onChoose: () => void
}

/**
 * The `aria-pressed:` classes follow the attribute that the buttons set from `isChosen`, so the
 * look and what a screen reader announces cannot drift apart.
 */
const CARD =
  'focus-ring flex min-w-0 flex-col gap-2 rounded-xl border bg-field p-3 text-left transition-colors hover:bg-accent/60 aria-pressed:border-highlight aria-pressed:bg-primary/15'

function Heading({
  template,
  children,
}: {
  /**
   * Just these three fields are read, so starters and packs both fit.
   */
  template: { icon: LucideIcon; name: string; description: string }
  children: ReactNode
}) {
  const t = useTranslation()
  return (
    <>
      <span className="flex items-center gap-2">
        <template.icon aria-hidden className="size-4 shrink-0 text-highlight" />
        <span className="min-w-0 flex-1 text-sm leading-tight font-semibold">{t(template.name)}</span>
        {children}
      </span>
      <span className="text-xs text-muted-foreground">{t(template.description)}</span>
    </>
  )
}

/** A starter with its canvas. */
export function StarterCard({ template, category, isChosen, onChoose }: CardProps<SceneStarter>) {
  return (
    <button type="button" aria-pressed={isChosen} className={CARD} onClick={onChoose}>
      <SceneCanvasThumbnail items={template.scene_canvas} compact className="mb-1" />
      <Heading template={template}>
        <Badge variant="outline">{category}</Badge>
      </Heading>
    </button>
  )
}

/** A pack with its first canvases and its running order. */
export function PackCard({ template, category, isChosen, onChoose }: CardProps<ScenePack>) {
  const t = useTranslation()
  // Scene names serve as React keys below, so they have to differ within a pack. A pack of five
  // scenes shows three thumbnails but five numbered badges; one of two scenes shows two of each.
  const { scenes } = template
  return (
    <button type="button" aria-pressed={isChosen} className={CARD} onClick={onChoose}>
      <Heading template={template}>
        <Badge variant="outline">{category}</Badge>
        <Badge variant="secondary">{t('{n} scenes', { n: scenes.length })}</Badge>
      </Heading>
      <span aria-hidden className="grid grid-cols-3 gap-2">
        {scenes.slice(0, 3).map(({ name, scene_canvas }) => (
          <span key={name} className="min-w-0">
            <SceneCanvasThumbnail items={scene_canvas} compact />
            <span className="mt-1 block truncate text-xs text-muted-foreground">{t(name)}</span>
          </span>
        ))}
      </span>
      <span className="flex flex-wrap gap-1">
        {scenes.map(({ name }, index) => (
          <Badge key={name} variant="secondary" className="font-normal">{`${index + 1}. ${t(name)}`}</Badge>
        ))}
      </span>
    </button>
  )
}

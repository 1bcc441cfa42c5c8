/*
 * Shows the tiles from which a new element is begun: one per template of the draft's type, then a
 * blank start. Each template is drawn by PreviewStage with the draft's own brand kit, under a
 * button that covers the whole tile. Either kind of start ends in one patch that moves the
 * designer to the 'edit' step and fills in a name and content; a template also sets the design.
 */
import { Plus } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { PreviewStage } from './preview/PreviewStage'
import { blankDesignerContent } from './rules/designerDraft'
import { DESIGNER_TYPE_INFO } from './rules/designerFields'
import { designerTemplatesFor, localizeDesignerTemplate } from './rules/designerTemplates'
import type { Designer } from './useDesigner'

/** The first step of a new element: its templates, each playing its entrance, and a blank start. */
export function TemplateStep({ designer: { type, draft, patch } }: { designer: Designer }) {
  const t = useTranslation()
  // Localized before anything is drawn, so the texts seen in a tile are the same ones a click
  // writes into the draft.
  const templates = designerTemplatesFor(type).map((template) => localizeDesignerTemplate(template, t))
  // Sends no design, unlike a template. A type labelled "Poll" is named "New poll".
  const startBlank = () =>
    patch({
      step: 'edit',
      name: `New ${DESIGNER_TYPE_INFO[type].label.toLowerCase()}`,
      content: blankDesignerContent(type),
    })
  return (
    <div className="grid min-h-0 flex-1 auto-rows-max content-center-safe gap-4 overflow-y-auto p-5 sm:grid-cols-2 md:p-6">
      {templates.map(({ id, name, design, content }) => (
        <div key={id} className="relative rounded-2xl border bg-card p-2 transition-colors hover:border-ring">
          <div inert className="relative aspect-video overflow-clip rounded-lg">
            <PreviewStage type={type} name={name} card={{ design, content, kit: draft.kit }} view="static" />
          </div>
          <button
            type="button"
            className="focus-ring absolute inset-0 flex items-end rounded-2xl px-4 pb-3.5 text-sm font-semibold"
            onClick={() => patch({ step: 'edit', name, design, content })}
          >
            {name}
          </button>
          <div className="h-10" />
        </div>
      ))}
      <button
        type="button"
        className="focus-ring flex min-h-32 flex-col items-center justify-center gap-3 rounded-2xl border border-dashed border-control text-sm font-semibold transition-colors hover:border-ring hover:bg-accent/40 odd:col-span-full"
        onClick={startBlank}
      >
        <Plus aria-hidden className="size-10 rounded-full bg-accent p-2.5" />
        {t('Start blank')}
      </button>
    </div>
  )
}

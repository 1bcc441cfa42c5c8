/*
 * Shows the catalog of ready-made kits as cards, filtered by category, with a larger preview in a
 * dialog. The category and the previewed template are the only state, and both live in the
 * exported component; cards and preview report back through callbacks. Choosing a template from
 * either place runs the same handler, which closes the preview and passes the template to the
 * parent. Nothing is created here. When the parent gives no handler, the buttons for using a
 * template disappear and browsing still works.
 */
import { useState } from 'react'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { useTranslation } from '@/lib/language/translate'
import { useGoogleFonts } from '@/lib/look/webFonts'
import { fontStack } from '../brandChoices'
import { ColorDots } from '../ColorDots'
import { KIT_GRID } from './KitCard'
import { BRAND_KIT_TEMPLATES, type BrandKitTemplate, TEMPLATE_CATEGORIES } from './templates'

interface TemplateProps {
  template: BrandKitTemplate
  /** Absent for somebody who may not create kits. */
  onUse?: () => void
}

/**
 * A miniature of a speaker with a name strip, drawn from the template's colors and fonts alone. It
 * is separate from the editor's sample, which needs a complete kit.
 */
function Sample({ template: { colors, fonts } }: TemplateProps) {
  const t = useTranslation()
  // Shared by the initials and the name. The initials add the primary color as background and the
  // accent as border, and keep the text color from here.
  const heading = { fontFamily: fontStack(fonts.heading), color: colors.text }
  // The strip at the bottom appends cc to the background color, which is an alpha of 204 out of
  // 255, or 80 percent. This works only for colors written with six hex digits: #102030 becomes
  // #102030cc, while a named color or rgb() would give an invalid value and no background.
  return (
    <div
      className="relative grid aspect-video place-items-center overflow-hidden rounded-xl border"
      style={{ background: colors.background }}
    >
      <span
        className="mb-10 grid size-20 place-items-center rounded-full border-4 text-2xl font-semibold"
        style={{ ...heading, background: colors.primary, borderColor: colors.accent }}
      >
        AB
      </span>
      <div className="absolute inset-x-0 bottom-0 p-4" style={{ background: `${colors.background}cc` }}>
        <div className="border-l-4 pl-3" style={{ borderColor: colors.accent }}>
          <p className="font-semibold" style={heading}>
            {t('Your Name')}
          </p>
          <p
            className="text-xs"
            style={{ fontFamily: fontStack(fonts.caption), color: colors.secondary_text }}
          >
            {t('Your Title')}
          </p>
        </div>
      </div>
    </div>
  )
}

/**
 * Mounted only while a template is being previewed, so closing the dialog discards it entirely.
 * The button for using the template is left out when onUse is absent, and closing remains
 * possible.
 */
function TemplatePreview({ template, onUse, onClose }: TemplateProps & { onClose: () => void }) {
  const t = useTranslation()
  const { name, description, colors, fonts } = template
  // Loads the fonts when the dialog opens, for this one template. The cards show no text in
  // template fonts, so the catalog does not have to request the fonts of every template.
  useGoogleFonts(Object.values(fonts))
  // The color names are made from the keys: the first underscore becomes a space and CSS
  // capitalizes the words, so secondary_text reads Secondary Text. The font lines pass the whole
  // fonts object, and each picks its value by the name of the placeholder.
  return (
    <TitledDialog title={name} description={t(description)} onClose={onClose} className="max-w-xl">
      <Sample template={template} />
      <div className="grid gap-6 text-sm sm:grid-cols-2">
        <section className="flex flex-col gap-1.5">
          <h3 className="font-semibold">{t('Colors')}</h3>
          {Object.entries(colors).map(([key, color]) => (
            <div key={key} className="flex items-center gap-2 capitalize">
              <ColorDots colors={[[key, color]]} />
              {key.replace('_', ' ')}
            </div>
          ))}
        </section>
        <section className="flex flex-col gap-1.5">
          <h3 className="font-semibold">{t('Fonts')}</h3>
          <p style={{ fontFamily: fontStack(fonts.heading) }}>{t('Heading: {heading}', fonts)}</p>
          <p style={{ fontFamily: fontStack(fonts.body) }}>{t('Body: {body}', fonts)}</p>
          <p style={{ fontFamily: fontStack(fonts.caption) }}>{t('Caption: {caption}', fonts)}</p>
        </section>
      </div>
      <DialogFooter>
        <Button variant="outline" onClick={onClose}>
          {t('Close')}
        </Button>
        {onUse && <Button onClick={onUse}>{t('Use This Template')}</Button>}
      </DialogFooter>
    </TitledDialog>
  )
}

/**
 * The colored area on top uses the template's own preview value as its CSS background, while the
 * dots below come from its colors. Use and preview are separate callbacks, so a card knows nothing
 * of the dialog.
 */
function TemplateCard({ template, onUse, onPreview }: TemplateProps & { onPreview: () => void }) {
  const t = useTranslation()
  return (
    <article aria-label={template.name} className="flex flex-col overflow-hidden rounded-xl border bg-card">
      <div className="h-28 p-3" style={{ background: template.preview }}>
        <Badge className="border-0 bg-black/45 text-white capitalize">{template.category}</Badge>
      </div>
      <div className="flex flex-1 flex-col gap-3 p-4">
        <div>
          <h3 className="font-semibold">{template.name}</h3>
          <p className="line-clamp-2 text-sm text-muted-foreground">{t(template.description)}</p>
        </div>
        <ColorDots colors={Object.entries(template.colors)} className="mt-auto" />
        <div className="flex gap-2 *:flex-1">
          <Button variant="ghost" onClick={onPreview}>
            {t('Preview')}
          </Button>
          {onUse && (
            <Button variant="outline" onClick={onUse}>
              {t('Use Template')}
            </Button>
          )}
        </div>
      </div>
    </article>
  )
}

/** The catalog of ready-made kits. */
export function BrandKitTemplates({
  onUseTemplate,
}: {
  /**
   * Leaving this out is how the parent says that the person may not create kits.
   */
  onUseTemplate?: (template: BrandKitTemplate) => void
}) {
  const t = useTranslation()
  // The value 'all' is special: the filter below lets every template through for it and otherwise
  // compares with the template's category.
  const [category, setCategory] = useState('all')
  // Holds the template itself, and null means that the dialog is closed. Since it does not depend
  // on the category, the filter has no influence on an open preview.
  const [previewed, setPreviewed] = useState<BrandKitTemplate | null>(null)
  // Returns a handler and does not run it, so calling it during render has no effect by itself.
  // Without onUseTemplate it returns undefined, which is what makes the card and the dialog leave
  // out their buttons.
  const startFrom = (template: BrandKitTemplate) =>
    onUseTemplate &&
    (() => {
      // Closes the dialog before the parent takes over, which may leave this tab. When the click
      // came from a card, the value is already null and nothing changes.
      setPreviewed(null)
      onUseTemplate(template)
    })
  return (
    <div className="flex flex-col gap-4">
      <div>
        <h2 className="text-lg font-semibold tracking-tight">{t('Brand Kit Templates')}</h2>
        <p className="text-sm text-muted-foreground">
          {t('Start with a professional template and customize it to match your brand')}
        </p>
      </div>
      <div className="flex flex-wrap gap-2">
        {Object.entries(TEMPLATE_CATEGORIES).map(([id, label]) => (
          <Button
            key={id}
            variant="outline"
            size="sm"
            className="rounded-full aria-pressed:border-primary aria-pressed:bg-primary/20"
            aria-pressed={id === category}
            onClick={() => setCategory(id)}
          >
            {t(label)}
          </Button>
        ))}
      </div>
      <div className={KIT_GRID}>
        {BRAND_KIT_TEMPLATES.filter((one) => category === 'all' || one.category === category).map((one) => (
          <TemplateCard
            key={one.id}
            template={one}
            onUse={startFrom(one)}
            onPreview={() => setPreviewed(one)}
          />
        ))}
      </div>
      {previewed && (
        <TemplatePreview
          template={previewed}
          onUse={startFrom(previewed)}
          onClose={() => setPreviewed(null)}
        />
      )}
    </div>
  )
}

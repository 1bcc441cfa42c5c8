import { useTranslation } from '@/lib/language/translate'
import { INTEGRATION_CATEGORIES } from './catalogue'

/** The settings' list of all that the workspace can link, by category. */
export default function IntegrationsSection() {
  const t = useTranslation()
  return (
    <div className="mx-auto flex w-full max-w-300 flex-col gap-8">
      <h2 className="-mb-2 flex items-center gap-2.5 text-xl font-semibold tracking-tight">
        <span aria-hidden className="size-2 rounded-full bg-success motion-safe:animate-pulse" />
        {t('Available Now')}
      </h2>
      {INTEGRATION_CATEGORIES.map(({ name, description, icon: Icon, cards }) => (
        <section key={name} className="flex flex-col gap-3">
          <header className="flex flex-wrap items-center gap-x-2">
            <Icon aria-hidden className="size-4 text-muted-foreground" />
            <h3 className="font-semibold">{name}</h3>
            <p className="text-sm text-muted-foreground max-sm:w-full sm:ml-1">{t(description)}</p>
          </header>
          <div className="grid grid-cols-1 gap-3 xl:grid-cols-2">{cards}</div>
        </section>
      ))}
    </div>
  )
}

/*
 * Shows one of two fixed messages, depending on whether the link's query carries the full
 * attribution. It only reads the address and keeps no state.
 */
import { CircleAlert } from 'lucide-react'
import { useSearchParams } from 'react-router'
import { BrandLogo } from '@/components/branding/BrandLogo'
import { Card } from '@/components/ui/Card'

/**
 * All three must be present and not empty: a link with dist_link and dist_id but no dist_event
 * gets the "missing" message.
 */
const ATTRIBUTION = ['dist_link', 'dist_id', 'dist_event']

/** Where conversion links land. No endpoint takes conversions, so it sends nothing and says that. */
export default function ConversionTracking() {
  const [query] = useSearchParams()
  // The messages are plain English and skip translation, so lang marks them as such whatever
  // language the interface has.
  return (
    <main
      lang="en"
      className="dark flex min-h-dvh flex-col items-center justify-center gap-8 bg-background p-6 text-foreground"
    >
      <BrandLogo size={56} />
      <Card role="alert" className="flex w-full max-w-md flex-col items-center gap-4 p-8 text-center">
        <CircleAlert aria-hidden className="size-12 text-destructive" />
        <h1 className="text-lg font-semibold text-balance">
          {ATTRIBUTION.every((name) => query.get(name))
            ? 'Conversion tracking is not connected to a verified backend conversion endpoint yet.'
            : 'Missing attribution data'}
        </h1>
      </Card>
    </main>
  )
}

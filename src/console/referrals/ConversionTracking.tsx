import { CircleAlert } from 'lucide-react'
import { useSearchParams } from 'react-router'
import { Card } from '@/components/ui/Card'

const ATTRIBUTION = ['dist_link', 'dist_id', 'dist_event']

/** Where conversion links land. No endpoint takes conversions, so it sends nothing and says that. */
export default function ConversionTracking() {
  const [query] = useSearchParams()
  return (
    <main lang="en" className="dark grid min-h-dvh place-items-center bg-background p-6">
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

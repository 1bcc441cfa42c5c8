import { PageHeader } from '@/components/ui/PageHeader'
import { useOwnerBrandTitle } from '@/lib/branding/ownerBrand'

/** "AdminAffiliates" reads "Admin Affiliates". */
const inWords = (pageKey: string): string => pageKey.replace(/(?<=[a-z\d])(?=[A-Z])/g, ' ')

/** Stands where a page is still to come: the frame that pages have, and the page's name. */
export function PlaceholderPage({ name }: { name: string }) {
  // The tab of a room link says "Loading…" until its page knows whose room it is. This one never asks.
  useOwnerBrandTitle(null)
  return (
    <main className="mx-auto min-h-dvh w-full max-w-page px-4 py-6 md:px-8 md:py-10">
      <PageHeader title={inWords(name)} />
    </main>
  )
}

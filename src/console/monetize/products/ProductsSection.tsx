/*
 * Lists the products with a search and pages, and opens one editor above them for a new or an
 * existing product. The state in edited decides which editor is mounted, and every switch made
 * through edit first passes askToLeave. Rows and editor report their changes through reload, which
 * marks the catalog as outdated so that it is read again. Products already at hand stay visible
 * while a read is pending or has failed.
 */
import { useQueryClient } from '@tanstack/react-query'
import { Package, Plus } from 'lucide-react'
import { useState } from 'react'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { Pager, usePage } from '@/components/tables/listPages'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { EmptyState } from '@/components/ui/EmptyState'
import { PageHeader } from '@/components/ui/PageHeader'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { SearchField } from '@/components/ui/SearchField'
import type { CommerceProduct } from '@/elements/records/selling/commerce'
import { CATALOG_KEY, useCatalog } from '@/elements/selling/useCatalog'
import { askToLeave } from '@/lib/guards/waysOut'
import { useTranslation } from '@/lib/language/translate'
import { PaymentAccountCard } from '../payment-account/PaymentAccountCard'
import { ProductEditor } from './ProductEditor'
import { ProductRow } from './ProductRow'

/**
 * What the editor is open for: an existing product, a new one, or nothing at all when null.
 */
type Edited = CommerceProduct | 'new' | null
/**
 * Gives 'new' for a new product, the id for an existing one and undefined when no editor is open.
 * As the editor's React key it makes a switch from one product to another mount a fresh form.
 */
const keyOf = (edited: Edited) => (edited === 'new' ? edited : edited?._id)

/** The catalog of what the workspace sells. */
export default function ProductsSection() {
  const t = useTranslation()
  const cache = useQueryClient()
  const [search, setSearch] = useState('')
  const [edited, setEdited] = useState<Edited>(null)
  const { products, isError, isPending } = useCatalog(search)
  // Only the rows of the current page are drawn, while the badge in the header counts all products
  // found.
  const { rows, ...pager } = usePage(products ?? [], search)
  // Invalidates every query whose key begins with CATALOG_KEY, so the results of other searches
  // are refreshed too.
  const reload = () => void cache.invalidateQueries({ queryKey: CATALOG_KEY })
  // Compares keys and not objects, since a new read can bring another object for the same product.
  // Clicking edit on the product that is already open thus does nothing, and its typed words stay.
  // For another product the state changes only once askToLeave runs the callback. The editor's own
  // onClose sets null without this step, because by then it has asked or saved.
  const edit = (next: Edited) => {
    if (keyOf(next) !== keyOf(edited)) void askToLeave(() => setEdited(next))
  }
  // Also used inside the empty catalog. It is outlined while an editor is open, so that it does
  // not compete with the save button.
  const addButton = (variant?: 'outline') => (
    <Button variant={variant} onClick={() => edit('new')}>
      <Plus aria-hidden />
      {t('Add Product')}
    </Button>
  )
  return (
    <div className="mx-auto flex w-full max-w-300 flex-col gap-6">
      <PageHeader
        icon={Package}
        title={t('Products')}
        badge={products && <Badge variant="secondary">{products.length}</Badge>}
        subtitle={t('What you can sell in your sessions')}
        actions={addButton(edited ? 'outline' : undefined)}
      />
      <PaymentAccountCard />
      <SearchField
        className="sm:max-w-96"
        placeholder={t('Search products...')}
        value={search}
        onChange={setSearch}
      />
      {edited && (
        <ProductEditor
          key={keyOf(edited)}
          product={edited === 'new' ? undefined : edited}
          onSaved={reload}
          onClose={() => setEdited(null)}
        />
      )}
      {isError && (
        <ReadFailure
          message={t('Could not load your products. Please refresh to try again.')}
          onRetry={reload}
        />
      )}
      {isPending && !products && <LoaderScene variant="panel" />}
      {products?.length === 0 && !isError && !edited && (
        <Card>
          {search ? (
            <EmptyState icon={Package} title={t('No products match')} message={t('Try another search.')} />
          ) : (
            <EmptyState
              icon={Package}
              title={t('No products yet')}
              message={t('Add your first product to start selling in webinars')}
            >
              {addButton('outline')}
            </EmptyState>
          )}
        </Card>
      )}
      {products && products.length > 0 && (
        <Card>
          <ul aria-busy={isPending} className="divide-y">
            {rows.map((product) => (
              <ProductRow
                key={product._id}
                product={product}
                onEdit={() => edit(product)}
                onChanged={reload}
              />
            ))}
          </ul>
        </Card>
      )}
      <Pager {...pager} />
    </div>
  )
}

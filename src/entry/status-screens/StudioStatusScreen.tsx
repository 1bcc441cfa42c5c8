import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import type { LoaderBrand } from '@/components/loading/loaderBrand'
import { LoaderMark } from '@/components/loading/LoaderMark'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { Button } from '@/components/ui/Button'
import { PRODUCT_NAME } from '@/lib/branding/productBrand'
import { useTranslation, type TranslationValues } from '@/lib/language/translate'
import { isLoaderSceneEnabled } from '@/lib/loader/isLoaderSceneEnabled'
import { BrandLine, StatusPicture, StatusPage, StatusWords } from './StatusPage'

export interface StudioStatusScreenProps {
  /** Texts are English sentences, translated here. */
  title: ReactNode
  description?: ReactNode
  descriptionVars?: TranslationValues
  icon?: LucideIcon
  actionLabel?: ReactNode
  onAction?: () => void
  footer?: ReactNode
  /** Something is on its way, and nothing is asked of the person. */
  pending?: boolean
  brandName?: string
  loaderBrand?: LoaderBrand | null
}

/**
 * Stands in place of a room. It says what is loading or why the room stays shut, and offers one
 * button that helps.
 */
export function StudioStatusScreen(props: StudioStatusScreenProps) {
  const { icon: Icon, actionLabel, onAction, pending = false, brandName = PRODUCT_NAME, loaderBrand } = props
  const t = useTranslation()
  const worded = (words: ReactNode, values?: TranslationValues) =>
    typeof words === 'string' ? t(words, values) : words
  if (pending && isLoaderSceneEnabled()) return <LoaderScene variant="screen" brand={loaderBrand} />
  return (
    <StatusPage data-testid="studio-gate-screen">
      <BrandLine>{brandName}</BrandLine>
      {pending && <LoaderMark size={132} brand={loaderBrand} />}
      {!pending && Icon && (
        <StatusPicture>
          <Icon />
        </StatusPicture>
      )}
      <StatusWords title={worded(props.title)} role={pending ? 'status' : 'alert'}>
        {worded(props.description, props.descriptionVars)}
      </StatusWords>
      {actionLabel && onAction && (
        <Button size="lg" className="min-w-40" onClick={onAction}>
          {worded(actionLabel)}
        </Button>
      )}
      {props.footer}
    </StatusPage>
  )
}

import type { OwnerBrand } from '@/lib/branding/ownerBrand'
import { toLoaderColors, type LoaderColors } from '@/lib/loader/loaderColors'

/** What a screen knows about the brand its loader stands for. */
export interface LoaderBrand {
  /** The owner's record is still on its way, so no colours may show yet. */
  readonly isPending: boolean
  readonly colors: LoaderColors | null
}

export interface LoaderBrandFacts {
  ownerBrand?: OwnerBrand | null
  brandKit?: { colors?: unknown } | null
  pending?: boolean
}

export const buildLoaderBrand = ({ brandKit, pending = false }: LoaderBrandFacts): LoaderBrand => ({
  isPending: pending,
  colors: toLoaderColors(brandKit?.colors),
})

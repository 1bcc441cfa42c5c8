import { hasCatalogFailed, needsCatalog } from '@/lib/language/catalogs'
import { useUiLocale } from '@/lib/language/LocaleScope'
import { useTranslation, type Translate } from '@/lib/language/translate'

export interface LoaderWords {
  say: Translate
  /** The language's texts are on their way: a label would show in English and then jump. */
  isWaiting: boolean
}

export function useLoaderWords(): LoaderWords {
  const say = useTranslation()
  const locale = useUiLocale()
  return { say, isWaiting: needsCatalog(locale) && !hasCatalogFailed(locale) }
}

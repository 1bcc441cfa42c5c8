/*
 * Shows help articles and searches them on the server. The typed text and the submitted text are
 * separate states, and the submitted one is part of the query key, so typing sends nothing and
 * submitting a different text starts a new load. Loading turns the answer into a list plus a flag
 * that tells an empty search from a server without articles. The card then shows a skeleton, a
 * failure with a retry, one of two empty messages, or the articles.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { ChevronDown, Search } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import type { HelpArticle } from '@protocol/support'
import { Button } from '@/components/ui/Button'
import { Card, CardContent, CardHeader, CardTitle } from '@/components/ui/Card'
import { Input } from '@/components/ui/Input'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { Skeleton } from '@/components/ui/Skeleton'
import { requestJson } from '@/lib/api/requestJson'
import { useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'

/**
 * Logs a failure and throws it again, because the query must see the error to show it. A load that
 * was cancelled, for example by a newer search, is not logged.
 */
async function loadArticles(search: string, signal: AbortSignal) {
  try {
    // An empty search adds no parameter at all, while "no sound" becomes ?q=no%20sound.
    const path = `/support/faqs${search && `?q=${encodeURIComponent(search)}`}`
    // Nothing guarantees the shape of the answer: a missing list becomes an empty one, and only an
    // explicit false counts as not configured.
    const { articles, configured } = await requestJson(path, { signal })
    return {
      articles: Array.isArray(articles) ? (articles as HelpArticle[]) : [],
      configured: configured !== false,
    }
  } catch (error) {
    if (!signal.aborted) logger.error('[Studio Help] Failed to load help articles:', error)
    throw error
  }
}

function useHelpArticles() {
  const [query, setQuery] = useState('')
  // The text last submitted, trimmed. It starts empty, so the first load asks for the articles
  // without a search.
  const [activeQuery, setActiveQuery] = useState('')
  const search = useQuery({
    queryKey: ['helpArticles', activeQuery],
    // The signal lets the query cancel a load whose key is no longer in use. Meanwhile the
    // previous articles stay as placeholder, so the skeleton does not return for each new search.
    queryFn: ({ signal }) => loadArticles(activeQuery, signal),
    placeholderData: keepPreviousData,
    staleTime: 0,
    retry: false,
  })
  function submitSearch(event: FormEvent) {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault()
    // An unchanged text leaves the key as it is, and nothing would load. With "audio" active,
    // submitting " audio " therefore asks again explicitly.
    if (query.trim() === activeQuery) void search.refetch()
    setActiveQuery(query.trim())
  }
  return { search, query, setQuery, submitSearch }
}

/**
 * The details element keeps its own open state, so several articles can be open at once without
 * any state here.
 */
function Article({ title, body }: HelpArticle) {
  const t = useTranslation()
  return (
    <details className="group">
      <summary className="focus-ring flex min-h-11 cursor-pointer list-none items-center justify-between gap-3 py-2 text-sm font-medium">
        {t(title)}
        <ChevronDown
          aria-hidden
          className="size-4 shrink-0 text-muted-foreground transition-transform group-open:rotate-180"
        />
      </summary>
      <p className="pb-3 text-sm text-muted-foreground">{t(body)}</p>
    </details>
  )
}

/** Short answers, and a search through them. */
export function HelpArticles() {
  const t = useTranslation()
  const { search, query, setQuery, submitSearch } = useHelpArticles()
  // Undefined until something has loaded. The comparison of its length with 0 then fails, so no
  // empty message shows during the first load or after it failed.
  const { data: found } = search
  return (
    <Card>
      <CardHeader>
        <CardTitle>{t('Common questions')}</CardTitle>
      </CardHeader>
      <CardContent className="flex flex-col gap-2">
        <form role="search" className="flex gap-2" onSubmit={submitSearch}>
          <Input
            type="search"
            value={query}
            aria-label={t('Search help articles')}
            placeholder={t('Search help articles')}
            onChange={({ target }) => setQuery(target.value)}
          />
          <Button type="submit" variant="outline" size="icon" aria-label={t('Search')}>
            <Search aria-hidden />
          </Button>
        </form>
        {search.isPending && <Skeleton className="h-64" />}
        {search.isError && (
          <ReadFailure message={t('Could not load the help articles.')} onRetry={search.refetch} />
        )}
        {found?.articles.length === 0 && (
          <p className="py-6 text-center text-sm text-muted-foreground">
            {found.configured
              ? t('No article matches your search.')
              : t('Help articles are not available here.')}
          </p>
        )}
        <div className="divide-y">
          {found?.articles.map((article) => (
            <Article key={article.id} {...article} />
          ))}
        </div>
      </CardContent>
    </Card>
  )
}

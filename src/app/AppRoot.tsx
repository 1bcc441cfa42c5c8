import { lazy, Suspense } from 'react'
import { BrowserRouter, Navigate, Route, Routes } from 'react-router'
import { createPageUrl } from '@/lib/pageUrl'
import { PAGE_REGISTRY, PAGES } from '@/pages.config'

const KitPage = __DEV_PAGES__ ? lazy(() => import('@/kit/KitPage')) : undefined

/** Root of the web application. */
export function AppRoot() {
  return (
    <BrowserRouter>
      <Suspense>
        <Routes>
          <Route path="/" element={<Navigate to={createPageUrl(PAGE_REGISTRY.mainPage)} replace />} />
          {KitPage && <Route path="/__kit" element={<KitPage />} />}
          {Object.entries(PAGES).map(([key, Page]) => (
            <Route key={key} path={createPageUrl(key)} element={<Page />} />
          ))}
        </Routes>
      </Suspense>
    </BrowserRouter>
  )
}

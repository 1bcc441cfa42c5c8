import type { ReactNode } from 'react'
import { BrowserRouter, Route, Routes } from 'react-router'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { DOCUMENT_PAGES, FramedPage } from '@/pages.config'
import { findDocumentKind, type DocumentKind } from './documentKind'
import { RecoveryPageUnavailable } from './gate/SessionScreens'
import { isRefusedInFrame } from './isRefusedInFrame'
import { MainDocument } from './MainDocument'
import { PageErrorBoundary } from './PageErrorBoundary'

/** The frame of a document that serves one purpose. `children` are its routes. */
function SmallDocument({ name, children }: { name: string; children: ReactNode }) {
  return (
    <BrowserRouter>
      <PageErrorBoundary resetKey={name}>
        <LoadBoundary pending={<LoaderScene variant="screen" />}>
          {isRefusedInFrame(window.location.pathname) ? <FramedPage /> : <Routes>{children}</Routes>}
        </LoadBoundary>
      </PageErrorBoundary>
    </BrowserRouter>
  )
}

const DOCUMENTS: Record<DocumentKind, () => ReactNode> = {
  'contract-signing': () => (
    <SmallDocument name="contract-signing">
      <Route path="/contracts/v1/sign/:copyId" element={<DOCUMENT_PAGES.ContractSignerV1 />} />
      <Route path="*" element={<DOCUMENT_PAGES.ContractSignerUnavailable />} />
    </SmallDocument>
  ),
  'recording-render': () => (
    // A plain `<Suspense>` hides its fallback by a timer, but the renderer stops timers.
    <LoadBoundary>
      <DOCUMENT_PAGES.RecordingRender />
    </LoadBoundary>
  ),
  'mfa-recovery': () => (
    <SmallDocument name="mfa-recovery">
      <Route path="/mfa/recovery" element={<DOCUMENT_PAGES.MfaRecoveryAction />} />
      <Route path="*" element={<RecoveryPageUnavailable />} />
    </SmallDocument>
  ),
  main: () => <MainDocument />,
}

/** Chosen once for each page load: a document never changes its purpose. */
export const AppRoot = DOCUMENTS[findDocumentKind()]

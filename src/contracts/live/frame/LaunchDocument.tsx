import type { CohostContractView } from '@protocol/contracts/live'
import type { ContractPageSize } from '@protocol/contracts/records'
import { coloredRoles } from '../../core/document/roles'
import {
  ContractDocumentViewer,
  type ContractDocumentViewerProps,
} from '../../core/viewer/ContractDocumentViewer'
import { useImageAddresses } from '../../core/viewer/useImageAddresses'

/** One copy of a launch, ready to be drawn. */
export interface LiveCopyDocument {
  copyId: string
  /** See `editionOf`. */
  edition: string
  bytes: Uint8Array
  pages: readonly ContractPageSize[]
  amendments: string
  /** Fields and signatures to lay over the pages; absent where the PDF carries them. */
  overlay?: { view: CohostContractView; images: Readonly<Record<string, Blob>> }
  /** Only this many leading pages take the room's marks. */
  markPages?: number
  isFinal?: boolean
}

const NO_IMAGES = {}

type LaunchDocumentProps = Omit<ContractDocumentViewerProps, 'bytes' | 'pages'> & { copy: LiveCopyDocument }

export function LaunchDocument({
  copy: { bytes, pages, overlay, markPages },
  ...viewer
}: LaunchDocumentProps) {
  return (
    <ContractDocumentViewer
      {...viewer}
      {...{ bytes, pages, markPages }}
      recipientMode
      annotatable
      toolbar={false}
      fields={overlay?.view.fields}
      signatures={overlay?.view.signatures}
      recipients={coloredRoles(overlay?.view.recipients ?? [])}
      signatureImages={useImageAddresses(overlay?.images ?? NO_IMAGES)}
    />
  )
}

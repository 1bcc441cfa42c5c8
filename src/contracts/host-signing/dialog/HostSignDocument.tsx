/*
 * Shows the copy in the viewer, with the host's entries added to the recorded signatures as one
 * more, marked as a draft. A drawn mark goes there in two parts: its image under the kind of mark,
 * and a field value that points to that kind.
 */
import { useMemo } from 'react'
import { coloredRoles } from '../../core/document/roles'
import { ContractDocumentViewer } from '../../core/viewer/ContractDocumentViewer'
import { useImageAddresses } from '../../core/viewer/useImageAddresses'
import { usePageRegistry } from '../../core/viewer/usePageRegistry'
import type { HostSignForm } from '../hostSignAttempt'
import type { HostCopy } from '../loadHostSigning'
import { enteredIn } from '../planSignature'
import { hostFieldsOf } from '../prefill'

/** The copy with all that was signed, and with the host's entries where they will stand. */
export function HostSignDocument({
  loaded: { view, bytes, images },
  form,
}: {
  loaded: HostCopy
  form: HostSignForm
}) {
  const registry = usePageRegistry()
  // Changing another entry copies the form but keeps this object, so the memo below does not
  // rebuild the image map on each keystroke.
  const { marks } = form
  // The host's own drawings have no digest yet, and go by their kind.
  const allImages = useMemo(() => {
    const own = Object.entries(marks).flatMap(([kind, mark]) =>
      mark?.method === 'drawn' ? [[kind, mark.blob] as const] : [],
    )
    return Object.fromEntries([...images, ...own])
  }, [images, marks])
  const addresses = useImageAddresses(allImages)
  // A drawn signature becomes { sha256: 'signature' }, which finds the image stored under that key
  // above; other entries pass unchanged.
  const values = hostFieldsOf(view).map((field) => {
    const entered = enteredIn(field, form)
    const isDrawing = typeof entered === 'object' && entered.method === 'drawn'
    return [field.id, isDrawing ? { sha256: field.type } : entered] as const
  })
  return (
    <ContractDocumentViewer
      {...registry}
      recipientMode
      bytes={bytes}
      pages={view.document.pages}
      fields={view.fields}
      recipients={coloredRoles(view.recipients)}
      signatures={[
        ...view.signatures,
        { roleId: view.recipientRoleId, values: Object.fromEntries(values), isDraft: true },
      ]}
      signatureImages={addresses}
    />
  )
}

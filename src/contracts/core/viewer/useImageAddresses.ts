import { useEffect, useState } from 'react'

/** Addresses under which images can be shown, for the viewer's `signatureImages`. They end with their images. */
export function useImageAddresses(images: Readonly<Record<string, Blob>>): Record<string, string> {
  const [addresses, setAddresses] = useState<Record<string, string>>({})
  useEffect(() => {
    const made = Object.entries(images).map(
      ([digest, image]) => [digest, URL.createObjectURL(image)] as const,
    )
    // oxlint-disable-next-line react/set-state-in-effect -- an address made while rendering might never be revoked
    setAddresses(Object.fromEntries(made))
    return () => made.forEach(([, address]) => URL.revokeObjectURL(address))
  }, [images])
  return addresses
}

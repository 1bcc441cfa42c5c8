/*
 * Turns image blobs into object URLs under the same digests, each made from the blob's `plainPng`
 * copy.
 */
import { useEffect, useState } from 'react'
import { plainPng } from './plainPng'

/** Addresses under which drawn signatures can be shown, for the viewer's `signatureImages`. They end with their images. */
export function useImageAddresses(images: Readonly<Record<string, Blob>>): Record<string, string> {
  const [addresses, setAddresses] = useState<Record<string, string>>({})
  // Runs again for each new `images` object, even with equal contents, so callers must keep its
  // identity stable.
  useEffect(() => {
    let made: (readonly [digest: string, address: string])[] | null = []
    const show = async () => {
      const plain = await Promise.all(
        Object.entries(images).map(async ([digest, image]) => [digest, await plainPng(image)] as const),
      )
      // Null means that cleanup ran during the conversion; URLs made now would stay unrevoked.
      if (!made) return
      made = plain.map(([digest, image]) => [digest, URL.createObjectURL(image)] as const)
      setAddresses(Object.fromEntries(made))
    }
    void show()
    return () => {
      made?.forEach(([, address]) => URL.revokeObjectURL(address))
      made = null
    }
  }, [images])
  return addresses
}

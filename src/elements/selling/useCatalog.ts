import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { commerceApi } from './commerceApi'

export const CATALOG_KEY = ['commerceProducts']

/** The workspace's products that fit a search. While the next search loads, or when it fails, the last rows stay. */
export function useCatalog(search = '') {
  const { data, isError, isPending } = useQuery({
    queryKey: [...CATALOG_KEY, search],
    queryFn: async () => (await commerceApi.listProducts({ search })).data ?? [],
    staleTime: 0,
    retry: false,
  })
  const [products, setProducts] = useState(data)
  if (data && data !== products) setProducts(data)
  return { products, isError, isPending }
}

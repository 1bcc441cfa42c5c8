import { useQuery } from '@tanstack/react-query'
import { commerceApi } from './commerceApi'

/** What the platform can take payments by. Until it has answered, PayPal counts as one of them. */
export function usePaymentAvailability() {
  const { data: available } = useQuery({
    queryKey: ['paymentAvailability'],
    queryFn: async () => (await commerceApi.getPaymentAvailability()).data ?? {},
    staleTime: 0,
  })
  return { available, hasPayPal: !available || available.paypal === true }
}

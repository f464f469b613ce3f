import { useEffect, useState } from 'react'
import type { RegionCurrency } from './api/region'
import { currentRegionCurrency, detectRegionCurrency, isRegionCurrencyReady } from './regionCurrency'

/** "USD" until the region is known; the screen is drawn again when it is. */
export function useRegionCurrency(): RegionCurrency {
  return useDetected(currentRegionCurrency)
}

/** Whether the region lookup has settled. */
export function useRegionCurrencyReady(): boolean {
  return useDetected(isRegionCurrencyReady)
}

function useDetected<Value>(read: () => Value): Value {
  const [value, setValue] = useState(read)
  useEffect(() => {
    let mounted = true
    detectRegionCurrency().then(() => {
      if (mounted) setValue(read)
    })
    return () => {
      mounted = false
    }
  }, [read])
  return value
}

/*
 * Shows either the model library or the training view, and on mount calls resumeModelArchiveExport
 * once.
 */
import { useEffect } from 'react'
import { ModelLibrary } from './ModelLibrary'
import { ModelTraining } from './ModelTraining'
import { resumeModelArchiveExport } from './modelArchiveExport'
import '../../styles/model.css'

interface ModelPageProps {
  initialSection?: 'training' | 'models'
  onOpenCloudAuth: () => void
}

export function ModelPage({ initialSection = 'training', onOpenCloudAuth }: ModelPageProps) {
  useEffect(() => {
    // The callback reads this variable when it is called, so it answers false once the page is
    // gone.
    let mounted = true
    void resumeModelArchiveExport(() => mounted)
    return () => {
      mounted = false
    }
  }, [])

  return initialSection === 'models' ? <ModelLibrary /> : <ModelTraining onOpenCloudAuth={onOpenCloudAuth} />
}

/*
 * A toggle without state of its own: it reads the visibility from the tools and sets the opposite
 * on a click.
 */
import { Eye, EyeOff } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { setMeasurementLabelsVisible, useMeasurementLabelsVisible } from '../../tools/index.ts'
import { IconButton } from '../../ui/index.ts'

/** Shows or hides the figures beside measurements. */
export function LabelsToggle({ caption }: { readonly caption?: string }) {
  const { t } = useTranslation('viewer')
  const areShown = useMeasurementLabelsVisible()
  // The label names what a click will do, whereas the icon and the pressed state show what holds
  // now.
  return (
    <IconButton
      label={t(areShown ? 'mpr.labels.hide' : 'mpr.labels.show')}
      icon={areShown ? <Eye /> : <EyeOff />}
      caption={caption}
      pressed={areShown}
      onClick={() => setMeasurementLabelsVisible(!areShown)}
    />
  )
}

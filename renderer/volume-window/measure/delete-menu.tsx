/*
 * Offers two ways to delete drawings from one menu: the selected ones go at once, while clearing
 * all first opens a dialog with the caller's warning. Only the confirming button there calls
 * `onClearAll`; cancelling or closing the dialog deletes nothing.
 */
import { Eraser, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { deleteSelectedDrawings, selectedDrawings } from '../../tools/index.ts'
import { Button, Dialog, IconButton, Menu, MenuItem } from '../../ui/index.ts'

type DeleteMenuProps = {
  /**
   * Runs only after the user has confirmed. What it deletes is up to the caller, so `warning` has
   * to match it.
   */
  readonly onClearAll: () => void
  /** The text that warns what will be deleted. */
  readonly warning: string
  readonly caption?: string
}

export function DeleteMenu({ onClearAll, warning, caption }: DeleteMenuProps) {
  const { t } = useTranslation('viewer')
  // Selecting a boolean instead of the list keeps the menu from rendering again when, say, one
  // selected drawing becomes three.
  const hasSelection = useStore(selectedDrawings, ({ length }) => length > 0)
  const [isAsking, setAsking] = useState(false)
  const close = () => setAsking(false)
  // The dialog is told to close first, so it goes away even if `onClearAll` throws.
  const clear = () => {
    close()
    onClearAll()
  }
  return (
    <>
      <Menu
        id="mpr-measure-delete-dropdown"
        label={t('mpr.measure.deleteMenuTitle')}
        width={188}
        trigger={<IconButton label={t('mpr.measure.deleteMenuTitle')} icon={<Trash2 />} caption={caption} />}
      >
        <MenuItem
          icon={<Trash2 />}
          disabled={!hasSelection}
          hint={t(hasSelection ? 'mpr.measure.delete' : 'mpr.measure.deleteDisabled')}
          onSelect={deleteSelectedDrawings}
        >
          {t('mpr.measure.deleteSelected')}
        </MenuItem>
        <MenuItem icon={<Eraser />} isDangerous hint={t('mpr.measure.clearAll')} onSelect={() => setAsking(true)}>
          {t('mpr.measure.clearAllConfirmBtn')}
        </MenuItem>
      </Menu>
      {isAsking && (
        <Dialog
          title={t('mpr.measure.clearAllTitle')}
          onClose={close}
          actions={
            <>
              <Button onClick={close}>{t('viewport.cancel')}</Button>
              <Button variant="danger" onClick={clear}>
                {t('mpr.measure.clearAllConfirmBtn')}
              </Button>
            </>
          }
        >
          <p>{warning}</p>
        </Dialog>
      )}
    </>
  )
}

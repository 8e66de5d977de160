export const copyImage = {
  success: 'Bir mesaja veya belgeye yapıştırabilirsiniz.',
  failed: 'Görüntü kopyalanamadı. Görünmesini bekleyip yeniden deneyin.',
  modalTitleSuccess: 'Görüntü kopyalandı',
  modalTitleFailed: 'Kopyalanamadı',
} as const

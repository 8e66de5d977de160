export const copyImage = {
  success: 'Bir mesaja veya belgeye yapıştırabilirsiniz.',
  failed: 'Görüntü kopyalanamadı. Görünmesini bekleyip yeniden deneyin.',
  nothing: 'Burada bir görüntü gösterilmediği için hiçbir şey kopyalanmadı.',
  modalTitleSuccess: 'Görüntü kopyalandı',
  saved: 'Görüntü kaydedildi.',
  leavesOut: 'Oklar ve yazılar dahil edilmedi. Dahil etmek için “Dışa aktar” düğmesini kullanın.',
  mayName: 'Hasta adı gibi görüntünün kendisine işlenmiş yazılar hâlâ içindedir. Paylaşmadan önce kontrol edin.',
  modalTitleFailed: 'Kopyalanamadı',
} as const

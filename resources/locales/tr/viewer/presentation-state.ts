export const presentationState = {
  show: 'Kayıtlı işaretleri göster (sunum durumu)',
  noneForImage: 'Bu görüntü için kayıtlı işaret yok.',
  partial: 'Kayıtlı öğelerin bir kısmı desteklenmediği için gösterilmiyor.',
  truncated: 'Dosya eksik olduğu için kayıtlı öğelerin bir kısmı gösterilmiyor.',
  select: 'Kayıtlı sunum',
  fallback: 'Sunum {{n}}',
  unread_one: 'Bu tetkikte okunmayan {{count}} kayıtlı sunum daha var.',
  unread_other: 'Bu tetkikte okunmayan {{count}} kayıtlı sunum daha var.',
  badge: "Kayıtlı işaretler var (Ayrıntılar'a bakın)",
} as const

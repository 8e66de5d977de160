export const cd = {
  opensAsFolder: "Linux'ta disk klasör gibi açılır: “Klasör aç” düğmesine basıp diski seçin.",
  errors: {
    NO_DISC: 'CD/DVD algılanmadı. Bir disk takın ve tekrar deneyin.',
    NO_DICOM: 'Bu diskte DICOM dosyası bulunamadı.',
    CANCELED: 'CD/DVD açma iptal edildi.',
    READ_ERROR: 'Disk okunamadı. Çıkarılmış veya okunamaz olabilir.',
    CD_IN_USE: 'Başka bir Orvelle penceresi diskini hâlâ okuyor. Bitince tekrar deneyin.',
  },
} as const

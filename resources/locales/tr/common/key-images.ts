export const keyImages = {
  section: 'Anahtar görüntüler ({{total}})',
  entry: '{{series}} · kesit {{n}}',
  entryWithLabel: '{{series}} · kesit {{n}} · {{label}}',
  missing: 'Bu tetkikte böyle bir görüntü yok',
  unreadable: '{{n}}. kesit gösterilemiyor. Ekranda ona en yakın kesit var.',
  badge: 'Anahtar görüntü',
  starTitle: 'Anahtar görüntü: {{total}}',
} as const

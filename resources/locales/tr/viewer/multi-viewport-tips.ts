export const multiViewportTips = {
  title: 'Görüntüleri birbirine bağlayın',
  intro: 'Birden fazla görüntü açıkken düzen çubuğundaki bu düğmeler serileri birlikte hareket ettirir ve işaretler:',
  linkedScroll: {
    what: 'Seçili hücrede gezindikçe diğer hücreler aynı anatomik kesite gelir.',
    when: 'Paralel serileri karşılaştırırken kullanın (örneğin kontrast öncesi ve sonrası aksiyel).',
    eligibility: 'Paralel (aynı yönelimli) seriler gerekir.',
  },
  referenceLines: {
    what: 'Seçili kesitin nereden geçtiğini diğer hücrelerde sarı bir artı imleciyle gösterir.',
    when: 'Yalnızca seçili hücre kayarken düzlemler arasında yön bulmak için kullanın.',
    eligibility: 'Aynı referans çerçevesinde seriler gerekir (ör. aksiyel + koronal).',
  },
  linked3DCursor: {
    what: 'Seçili görüntüde bir noktaya tıklayın veya sürükleyin; diğerleri hastadaki aynı noktaya gider.',
    when: 'Aynı anatomik noktayı birbirine dik düzlemlerde bulmak için kullanın.',
    eligibility: 'Aynı referans çerçevesinde seriler gerekir (ör. aksiyel + koronal).',
  },
  notes: '3B imleç açılınca bağlı kaydırma da açılır. Referans çizgileri ile 3B imleç aynı anda açık olamaz.',
  doNotShowAgain: 'Bir daha gösterme',
  ok: 'Tamam',
} as const

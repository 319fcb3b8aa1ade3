/** The sample clips beside this file, made by `scripts/record-videos.ts`. `scene` picks the landscape. */
export const CLIPS = [
  { title: '静夜思', scene: 10, wide: false },
  { title: '江雪', scene: 11, wide: true },
  { title: '春晓', scene: 2, wide: false },
  { title: '登鹳雀楼', scene: 17, wide: false },
  { title: '鹿柴', scene: 5, wide: true },
  { title: '相思', scene: 9, wide: false },
];

export const clipFile = (index: number) => `clip-${index + 1}.mp4`;

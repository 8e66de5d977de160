/**
 * Bare H.264: 20 pictures of 32 by 32 pixels, each a little brighter than the one before it, in two runs that can each be
 * decoded alone. Made with ffmpeg and x264; every third picture is needed by the two that are shown before it.
 */
export const CLIP = Buffer.from(
  [
    'AAAAAWdkAAqs2UlsBEAAAAMAQAAABQPEiWWAAAAAAWjr4OSyLAAAAWWIhAA7//7Ad4FLjbrT4+D/AAAAAUGaI2xDv/7nMe///753O4o3OhXAAAAAAUGeQXiG/6eBAAAAAQ',
    'GeYmpDf6eAAAAAAUGaZkmoQWiZTAh3//7nMe///72dPd+v78EAAAABQZ6ERREsN/+ngQAAAAEBnqVqQ3+ngQAAAAFBmqlJqEFsmUwId//+PhNMH///8PLBm+XxAAAAAUGe',
    'x0UVLDf/p4AAAAABAZ7oakN/p4AAAAABZ2QACqzZSWwEQAAAAwBAAAAFA8SJZYAAAAABaOvg5LIsAAABZYiCAAQ//tSnmVrO3dPa78EAAAABQZojbEO//PhIh9xwoOAAAA',
    'ABQZ5BeIb/p4AAAAABAZ5iakN/p4EAAAABQZpmSahBaJlMCHf//j4TTB/+Q60jfvaXwQAAAAFBnoRFESw3/6eBAAAAAQGepWpDf6eAAAAAAUGaqUmoQWyZTAhv//7nF///',
    '/7ys1sIN2GMAAAABQZ7HRRUsN/+ngQAAAAEBnuhqQ3+ngA==',
  ].join(''),
  'base64',
)

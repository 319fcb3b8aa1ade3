/*
 * Gathers the background classes into one record for `publishPlugins` and puts two helpers on
 * `window`. The keys are the class names themselves, so renaming a class here without its row in
 * `PLUGIN_TABLE` would keep it from being registered.
 */
import type { PluginClasses } from '../../plugin-table';
import { FireplaceBackgroundPlugin } from './fireplace/fireplace-background-plugin';
import { FloatingLightPointsPlugin } from './floating-light-points-plugin';
import { ScreenSizeHelper, VolumetricCloudWebGLPlugin } from './fog/volumetric-cloud-webgl-plugin';
import { PondBackgroundPlugin } from './pond-background-plugin';
import { LmrStarfieldGlow } from './starfield/glow';
import { StarfieldBackgroundPlugin } from './starfield/starfield-background-plugin';
import { WaveformBackgroundPlugin } from './waveform-background-plugin';

/** The backgrounds of the player, under their class names in `PLUGIN_TABLE`. */
export const BACKGROUND_PLUGINS: PluginClasses = {
  FloatingLightPointsPlugin,
  VolumetricCloudWebGLPlugin,
  FireplaceBackgroundPlugin,
  PondBackgroundPlugin,
  StarfieldBackgroundPlugin,
  WaveformBackgroundPlugin,
};

/**
 * Nothing is set on import, only when this is called.
 */
export const installBackgroundHelpers = () =>
  void Object.assign(window, { LmrStarfieldGlow, ScreenSizeHelper });

import type { PluginClasses } from '../../plugin-table';
import { FloatingLightPointsPlugin } from './floating-light-points-plugin';
import { VolumetricCloudWebGLPlugin } from './fog/volumetric-cloud-webgl-plugin';

/** The backgrounds of the player, under their class names in `PLUGIN_TABLE`. */
export const BACKGROUND_PLUGINS: PluginClasses = {
  FloatingLightPointsPlugin,
  VolumetricCloudWebGLPlugin,
};

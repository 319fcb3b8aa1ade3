/** A developer's sliders over the particle cloud, on Ctrl or ⌘ + Shift + D. */
import { html, paint } from '../../../../kernel/html';
import { block } from '../shared/stage-layer';
import type { CloudConfig } from './particles';

/**
 * What the panel needs from the cloud plugin; particles is read for its length alone.
 */
interface Tunable {
  particles: unknown[];
  getConfig(): CloudConfig;
  updateConfig(changes: Partial<CloudConfig>): void;
}

declare global {
  interface Window {
    __volumetricCloudDebugTool?: VolumetricCloudDebugTool;
  }
}

/**
 * Gives the sliders their first positions and is what the reset button sends. It is separate from
 * defaultConfig, so a change in one does not reach the other.
 */
const DEFAULTS = {
  particleCount: 400,
  connectionDistance: 100,
  maxConnections: 6,
  riseSpeed: 0.3,
  noiseScale: 0.01,
  noiseStrength: 0.5,
  lightSource: { x: 0.3, y: -0.5, z: 0.8 },
  ambientLight: 0.3,
  diffuseLight: 0.5,
  cameraZ: 1000,
  baseOpacity: 0.6,
  baseSize: 3,
  connectionOpacity: 0.5,
  connectionWidth: 2,
  useGradient: true,
};

const heading = (title: string) => html`<b style="display: block; margin: 12px 0 4px">${title}</b>`;
const button = (name: string, text: string, colour: string) =>
  html`<button name="${name}" style="width: 100%; margin-top: 6px; padding: 8px; border: 0; color: #fff; background: ${colour}">${text}</button>`;

/**
 * The key doubles as the input's name, which the constructor sends back as the setting to change.
 * It must name a numeric setting, as Number() turns an object such as lightSource into NaN.
 */
function slider(label: string, key: keyof typeof DEFAULTS, min: number, max: number, step: number) {
  const value = Number(DEFAULTS[key]);
  // The output has to follow the input directly, because the input handler finds it as the next
  // sibling.
  return html`<label style="display: block">${label}:<span style="display: flex; gap: 8px">
    <input type="range" name="${key}" min="${min}" max="${max}" step="${step}" value="${value}" style="flex: 1"><output>${value}</output></span></label>`;
}

/**
 * The axis fields are named x, y and z to match the keys of lightSource, and start from the light
 * passed in.
 */
function panelMarkup(light: CloudConfig['lightSource']) {
  const axes = (['x', 'y', 'z'] as const).map(
    axis =>
      html`<input type="number" name="${axis}" aria-label="${axis}" step="0.1" value="${light[axis] || 0}" style="width: 30%">`,
  );
  // The particle count must stay right behind the FPS line, since updatePerformanceInfo reaches it
  // as the next sibling. The button names are looked up by the constructor.
  return html`<button name="close" aria-label="关闭" style="float: right; border: 0; background: none; color: #fff; font-size: 20px">×</button><b>🌫️ 立体云雾调试工具</b>
    ${heading('性能信息')}<div data-fps style="color: #0f0">FPS: --</div><div id="debug-particle-count"></div>
    ${heading('粒子参数')}
    ${slider('粒子数量', 'particleCount', 50, 1000, 50)}
    ${slider('基础大小', 'baseSize', 1, 10, 0.5)}
    ${slider('基础透明度', 'baseOpacity', 0.1, 1, 0.1)}
    ${heading('连接参数')}
    ${slider('连接距离', 'connectionDistance', 20, 200, 10)}
    ${slider('最大连接数', 'maxConnections', 1, 10, 1)}
    ${slider('连接透明度', 'connectionOpacity', 0.1, 1, 0.1)}
    ${slider('连接线宽度', 'connectionWidth', 1, 5, 0.5)}
    ${heading('动画参数')}
    ${slider('上升速度', 'riseSpeed', 0, 1, 0.05)}
    ${slider('噪声缩放', 'noiseScale', 0.001, 0.05, 0.001)}
    ${slider('噪声强度', 'noiseStrength', 0, 2, 0.1)}
    ${heading('光照参数')}
    ${slider('环境光', 'ambientLight', 0, 1, 0.1)}
    ${slider('漫反射光', 'diffuseLight', 0, 1, 0.1)}
    <div>光源方向 (X, Y, Z):</div>${axes}
    ${heading('相机参数')}
    ${slider('相机距离', 'cameraZ', 500, 2000, 100)}
    ${heading('控制')}${button('reset', '重置为默认值', '#2e7d32')}${button('export', '导出配置', '#1565c0')}`;
}

export class VolumetricCloudDebugTool {
  readonly panel = block(
    `position: fixed; top: 10px; right: 10px; z-index: 99999; box-sizing: border-box; width: 320px; max-height: 90vh;
    padding: 14px; overflow-y: auto; background: rgba(0, 0, 0, 0.85); color: #fff; font: 12px monospace;
    text-align: left`,
    'volumetric-cloud-debug-panel',
  );
  /**
   * The latest requested frame, kept so that hide can cancel the measuring loop.
   */
  private request = 0;

  /**
   * Builds the panel hidden and wires it before it joins the page. Measuring waits for show.
   */
  constructor(readonly plugin: Tunable) {
    const { panel } = this;
    panel.hidden = true;
    paint(panel, panelMarkup(plugin.getConfig().lightSource));
    for (const input of panel.querySelectorAll('input')) {
      if (input.type === 'range') {
        input.oninput = () => {
          // Steps below 1 show two decimals and larger ones none: 0.35 for a step of 0.05, 100 for
          // a step of 10.
          input.nextElementSibling!.textContent = input.valueAsNumber.toFixed(Number(input.step) < 1 ? 2 : 0);
          plugin.updateConfig({ [input.name]: input.valueAsNumber });
        };
      } else {
        // Takes effect when the value is committed. Spreading the current light keeps the other
        // two axes, which a bare one-axis object would drop from the value sent.
        input.onchange = () =>
          plugin.updateConfig({
            lightSource: { ...plugin.getConfig().lightSource, [input.name]: input.valueAsNumber },
          });
      }
    }
    const onPress = (name: string, act: () => unknown) =>
      panel.querySelector(`[name=${name}]`)!.addEventListener('click', act);
    onPress('close', () => this.toggle());
    onPress('reset', () => this.resetToDefaults());
    onPress('export', () => this.exportConfig());
    document.body.append(panel);
  }

  toggle(): void {
    if (this.panel.hidden) this.show();
    else this.hide();
  }

  show(): void {
    // Cancels a loop that is already running, so calling show twice does not leave two loops
    // measuring at once.
    this.hide();
    this.panel.hidden = false;
    this.updatePerformanceInfo(performance.now(), 0);
  }

  hide(): void {
    this.panel.hidden = true;
    cancelAnimationFrame(this.request);
  }

  destroy(): void {
    this.hide();
    this.panel.remove();
  }

  resetToDefaults(): void {
    this.plugin.updateConfig(DEFAULTS);
    location.reload();
  }

  /**
   * A missing clipboard API and a refused write both land in the catch, which copies through a
   * temporary text area instead.
   */
  async exportConfig(): Promise<void> {
    const text = JSON.stringify(this.plugin.getConfig(), null, 2);
    try {
      await navigator.clipboard.writeText(text);
    } catch {
      const area = document.body.appendChild(
        Object.assign(document.createElement('textarea'), { value: text }),
      );
      // The old copy command takes the current selection, so the area must be in the document and
      // selected first.
      area.select();
      document.execCommand('copy');
      area.remove();
    }
    alert('配置已复制到剪贴板！');
  }

  /**
   * Requests one frame at a time and hands the running count to the next request. After at least a
   * second it shows the rate and starts a new window.
   */
  private updatePerformanceInfo(lastTime: number, frameCount: number): void {
    this.request = requestAnimationFrame(now => {
      if (now - lastTime < 1000) return this.updatePerformanceInfo(lastTime, frameCount + 1);
      // The current frame is not in frameCount yet, hence the + 1: 59 counted frames and this one
      // over 1000 ms give 60.
      const fps = Math.round(((frameCount + 1) * 1000) / (now - lastTime));
      const line = this.panel.querySelector<HTMLElement>('[data-fps]')!;
      line.textContent = `FPS: ${fps}`;
      line.style.color = fps >= 55 ? '#0f0' : fps >= 30 ? '#ff0' : '#f00';
      line.nextElementSibling!.textContent = `粒子数: ${this.plugin.particles.length}`;
      // This frame closed the old window, so the new one starts at its time with a count of 0.
      this.updatePerformanceInfo(now, 0);
    });
  }
}

/**
 * One tool per page, held on the window. The plugin argument matters when none exists yet; later
 * calls get the existing tool.
 */
export const tuningPanelFor = (plugin: Tunable) =>
  (window.__volumetricCloudDebugTool ??= new VolumetricCloudDebugTool(plugin));

export function installTuningPanel(): void {
  Object.assign(window, { VolumetricCloudDebugTool });
  window.LmrPlayerWebDoor?.register('web.cloudDebug', VolumetricCloudDebugTool);
  document.addEventListener('keydown', event => {
    // With Shift held the key arrives as a capital letter, so the comparison is with 'D'.
    if (!(event.ctrlKey || event.metaKey) || !event.shiftKey || event.key !== 'D') return;
    // Comes before the lookup, so the browser's own shortcut is held back even when no cloud is
    // registered.
    event.preventDefault();
    const plugin = window.LmrPlayerWebDoor?.part<Tunable>('web.cloudInstance');
    if (plugin) tuningPanelFor(plugin).toggle();
  });
}

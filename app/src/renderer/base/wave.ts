/**
 * Samples the analyser's frequency levels and paints them as centred bars, each frame requesting
 * the next until the caller's check fails.
 */
const BARS = 28;

/** Draws the microphone's sound as bars, frame by frame, until `isActive` says no. */
export function drawWave(canvas: HTMLCanvasElement, analyser: AnalyserNode, isActive: () => boolean): void {
  const surface = canvas.getContext('2d');
  const levels = new Uint8Array(analyser.frequencyBinCount);
  const pitch = canvas.width / BARS;
  const frame = () => {
    if (!surface || !isActive()) return;
    analyser.getByteFrequencyData(levels);
    surface.clearRect(0, 0, canvas.width, canvas.height);
    surface.fillStyle = 'rgba(255, 255, 255, 0.7)';
    for (let bar = 0; bar < BARS; bar += 1) {
      // Takes evenly spaced bins: of 1024, bar 14 reads bin 512. Bytes from 0 to 255 become 0 to
      // 1.
      const level = (levels[Math.floor((bar / BARS) * levels.length)] ?? 0) / 255;
      const height = Math.max(2, level * canvas.height);
      surface.fillRect(bar * pitch + 1, (canvas.height - height) / 2, pitch - 2, height);
    }
    requestAnimationFrame(frame);
  };
  frame();
}

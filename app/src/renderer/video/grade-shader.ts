// Draws a picture with a clip's key, tint, curve and LUT: in the order and with the numbers of the film's filters.
import { type GradeFx, gradeCurve, gradeCurveOn, type Lut } from '../../shared/video/video-grade.ts';

export type Player = HTMLVideoElement | HTMLImageElement;

export interface GradeDrawer {
  /** False when the picture isn't ready or can't be read: the canvas then keeps its last one. */
  draw(media: Player, fx: GradeFx, lut?: Lut): boolean;
  /** A page has only a few drawing contexts. */
  release(): void;
}

const FLAG = { key: 1, curve: 2, lut: 4 };

const VERTEX = `#version 300 es
layout(location = 0) in vec2 corner;
out vec2 place;
void main() {
  place = corner * 0.5 + 0.5;
  gl_Position = vec4(corner, 0.0, 1.0);
}`;

const FRAGMENT = `#version 300 es
precision highp float;
uniform sampler2D picture, curve;
uniform highp sampler3D lut;
uniform int flags;
uniform float lutN, tint, sim, soft;
uniform vec3 key;
in vec2 place;
out vec4 colour;
float bent(float value) {
  return texture(curve, vec2((value * 255.0 + 0.5) / 256.0, 0.5)).r;
}
void main() {
  vec4 source = texture(picture, place);
  vec3 c = source.rgb;
  float a = source.a;
  if ((flags & ${FLAG.key}) != 0) {
    float d = distance(c, key) / sqrt(3.0);
    a = soft > 0.0001 ? clamp((d - sim) / soft, 0.0, 1.0) : float(d > sim);
  }
  c.g = min(1.0, c.g * (1.0 - tint / 250.0));
  if ((flags & ${FLAG.curve}) != 0) c = vec3(bent(c.r), bent(c.g), bent(c.b));
  if ((flags & ${FLAG.lut}) != 0) c = clamp(texture(lut, (c * (lutN - 1.0) + 0.5) / lutN).rgb, 0.0, 1.0);
  colour = vec4(c * a, a);
}`;

/** Told by its fields: in a separate window a player is of another class. */
export const pictureSizeOf = (media: Player): [w: number, h: number] =>
  'videoWidth' in media ? [media.videoWidth, media.videoHeight] : [media.naturalWidth, media.naturalHeight];

function link(gl: WebGL2RenderingContext): WebGLProgram | null {
  const program = gl.createProgram();
  for (const [type, source] of [
    [gl.VERTEX_SHADER, VERTEX],
    [gl.FRAGMENT_SHADER, FRAGMENT],
  ] as const) {
    const shader = gl.createShader(type);
    if (!shader) return null;
    gl.shaderSource(shader, source);
    gl.compileShader(shader);
    gl.attachShader(program, shader);
  }
  gl.linkProgram(program);
  return gl.getProgramParameter(program, gl.LINK_STATUS) ? program : null;
}

/** Everything that a lost context takes with it, and what was last put into its tables. */
function setUp(gl: WebGL2RenderingContext) {
  const program = link(gl);
  if (!program) return null;
  gl.useProgram(program);
  const at = (name: string) => gl.getUniformLocation(program, name);
  gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer());
  gl.bufferData(gl.ARRAY_BUFFER, Float32Array.of(-1, -1, 1, -1, -1, 1, 1, 1), gl.STATIC_DRAW);
  gl.enableVertexAttribArray(0);
  gl.vertexAttribPointer(0, 2, gl.FLOAT, false, 0, 0);
  for (const [unit, name] of ['picture', 'curve', 'lut'].entries()) {
    const kind = name === 'lut' ? gl.TEXTURE_3D : gl.TEXTURE_2D;
    gl.activeTexture(gl.TEXTURE0 + unit);
    gl.bindTexture(kind, gl.createTexture());
    for (const side of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T, gl.TEXTURE_WRAP_R])
      gl.texParameteri(kind, side, gl.CLAMP_TO_EDGE);
    for (const way of [gl.TEXTURE_MIN_FILTER, gl.TEXTURE_MAG_FILTER]) gl.texParameteri(kind, way, gl.LINEAR);
    gl.uniform1i(at(name), unit);
  }
  return { at, curve: '', lut: undefined as Lut | undefined };
}

function uploadPicture(gl: WebGL2RenderingContext, media: Player): boolean {
  gl.activeTexture(gl.TEXTURE0);
  gl.pixelStorei(gl.UNPACK_FLIP_Y_WEBGL, true);
  try {
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, media);
    return true;
  } catch {
    return false;
  } finally {
    // A three-dimensional texture refuses to be flipped.
    gl.pixelStorei(gl.UNPACK_FLIP_Y_WEBGL, false);
  }
}

function setGrade(
  gl: WebGL2RenderingContext,
  stage: NonNullable<ReturnType<typeof setUp>>,
  fx: GradeFx,
  lut?: Lut,
): void {
  const { at } = stage;
  const { key } = fx;
  if (key) {
    gl.uniform3fv(
      at('key'),
      [1, 3, 5].map((i) => Number.parseInt(key.color.slice(i, i + 2), 16) / 255),
    );
    gl.uniform1f(at('sim'), key.sim / 100);
    gl.uniform1f(at('soft'), key.soft / 100);
  }
  const curve = gradeCurveOn(fx) ? Object.values(fx.curve).join() : '';
  if (curve && curve !== stage.curve) {
    const table = Uint8Array.from(gradeCurve(fx), (value) => Math.round(value * 255));
    gl.activeTexture(gl.TEXTURE1);
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.R8, 256, 1, 0, gl.RED, gl.UNSIGNED_BYTE, table);
    stage.curve = curve;
  }
  // By the record, not by its name: a file may be imported anew under the same one.
  if (lut && lut !== stage.lut) {
    gl.activeTexture(gl.TEXTURE2);
    gl.texImage3D(gl.TEXTURE_3D, 0, gl.RGB16F, lut.n, lut.n, lut.n, 0, gl.RGB, gl.FLOAT, lut.data);
    gl.uniform1f(at('lutN'), lut.n);
    stage.lut = lut;
  }
  gl.uniform1f(at('tint'), fx.tint);
  gl.uniform1i(at('flags'), (key ? FLAG.key : 0) | (curve ? FLAG.curve : 0) | (lut ? FLAG.lut : 0));
}

/** Null without WebGL2. After `webglcontextrestored` the canvas is empty until the next `draw`. */
export function gradeGl(canvas: HTMLCanvasElement): GradeDrawer | null {
  const gl = canvas.getContext('webgl2', {
    premultipliedAlpha: true,
    preserveDrawingBuffer: true,
    antialias: false,
    depth: false,
  });
  let stage = gl && setUp(gl);
  if (!gl || !stage) return null;
  // Only a context whose loss is cancelled comes back.
  const awaitReturn = (event: Event) => event.preventDefault();
  canvas.addEventListener('webglcontextlost', awaitReturn);
  canvas.addEventListener('webglcontextrestored', () => {
    stage = setUp(gl);
  });
  return {
    draw(media, fx, lut) {
      const [w, h] = pictureSizeOf(media);
      const isReady =
        w > 0 && h > 0 && !('readyState' in media && media.readyState < media.HAVE_CURRENT_DATA);
      if (!stage || gl.isContextLost() || !isReady || !uploadPicture(gl, media)) return false;
      if (canvas.width !== w || canvas.height !== h) Object.assign(canvas, { width: w, height: h });
      gl.viewport(0, 0, w, h);
      setGrade(gl, stage, fx, lut);
      gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4);
      return true;
    },
    release() {
      canvas.removeEventListener('webglcontextlost', awaitReturn);
      gl.getExtension('WEBGL_lose_context')?.loseContext();
    },
  };
}

"""crow_picture.py: photographs the game's own crow for the opening, head on and a little tilted.

    blender -b --factory-startup -P art/launch/crow_picture.py      writes art/launch/crow.png
"""
import math
import os
import sys

import bpy
import numpy as np
from mathutils import Matrix, Vector

np.bool = bool                      # the importer of this Blender still asks for it
HERE = os.path.dirname(os.path.abspath(__file__))
sys.path.insert(0, os.path.join(HERE, '../crow'))
sys.dont_write_bytecode = True
from bird import PAINT              # noqa: E402
from shapes import linear           # noqa: E402

KEY, BACK = (-.51, .62, -.60), (.65, .40, .65)      # as the camera sees them: right, up, away
SIZE, WIDTH_M, MIDDLE_M = 900, .44, .27


def toon(material, lit, mid, shade, doubled, rim):
    tree = material.node_tree
    tree.nodes.clear()

    def add(kind, *inputs, **props):
        node = tree.nodes.new('ShaderNode' + kind)
        for name, value in props.items():
            setattr(node, name, value)
        for i, value in enumerate(inputs):
            if isinstance(value, bpy.types.NodeSocket):
                tree.links.new(value, node.inputs[i])
            elif value is not None:
                node.inputs[i].default_value = value
        return node

    def step(x, at, soft):
        return add('MapRange', x, at - soft, at + soft, 0.0, 1.0, interpolation_type='SMOOTHSTEP').outputs[0]

    def dot(a, b):
        return add('VectorMath', a, b, operation='DOT_PRODUCT').outputs['Value']

    rgba = lambda c: (*linear(c), 1)
    geometry = add('NewGeometry')
    normal = geometry.outputs['Normal']
    seen = add('VectorTransform', normal, vector_type='NORMAL', convert_from='WORLD', convert_to='CAMERA').outputs[0]
    light = dot(seen, KEY)
    colour = add('MixRGB', step(light, .02, .05), rgba(shade), rgba(mid)).outputs[0]
    colour = add('MixRGB', step(light, .52, .05), colour, rgba(lit)).outputs[0]
    paint = add('VertexColor', layer_name='Col')
    tint = add('VectorMath', paint.outputs[0], (2.0 if doubled else 1.0,) * 3, operation='MULTIPLY').outputs[0]
    colour = add('MixRGB', 1.0, colour, tint, blend_type='MULTIPLY').outputs[0]
    if rim:
        grazing = add('Math', 1.0, dot(normal, geometry.outputs['Incoming']), operation='SUBTRACT').outputs[0]
        edge = add('Math', step(grazing, .68, .05), step(dot(seen, BACK), .42, .08), operation='MULTIPLY').outputs[0]
        colour = add('MixRGB', add('Math', edge, rim, operation='MULTIPLY').outputs[0], colour, rgba(PAINT['rim'])).outputs[0]
    add('OutputMaterial', add('Emission', colour).outputs[0])


def ink():
    """The outline: a hull a little larger than the mesh, seen only from inside."""
    material = bpy.data.materials.new('ink')
    material.use_nodes = True
    nodes, links = material.node_tree.nodes, material.node_tree.links
    nodes.clear()
    back, line, clear = nodes.new('ShaderNodeNewGeometry'), nodes.new('ShaderNodeEmission'), nodes.new('ShaderNodeBsdfTransparent')
    mix, out = nodes.new('ShaderNodeMixShader'), nodes.new('ShaderNodeOutputMaterial')
    line.inputs[0].default_value = (*linear(PAINT['line']), 1)
    links.new(back.outputs['Backfacing'], mix.inputs[0])
    links.new(line.outputs[0], mix.inputs[1])
    links.new(clear.outputs[0], mix.inputs[2])
    links.new(mix.outputs[0], out.inputs[0])
    return material


bpy.ops.wm.read_factory_settings(use_empty=True)
bpy.ops.import_scene.gltf(filepath=os.path.join(HERE, '../../data/assets/generated/crow.glb'))
line = ink()
scaled = lambda c, *by: tuple(v * b for v, b in zip(c, by * (3 // len(by))))
LOOKS = {'crow': (PAINT['lit'], PAINT['mid'], PAINT['shade'], True, .8),
         'bag': (PAINT['bag'], scaled(PAINT['bag'], .96, .89, .82), scaled(PAINT['bag'], .80, .66, .72), False, .3),
         'bag_lace': (PAINT['lace'], scaled(PAINT['lace'], .94), scaled(PAINT['lace'], .82, .76, .78), False, 0),
         'eye_black': (PAINT['pupil'],) * 3 + (True, 0), 'eye_white': (PAINT['cream'],) * 3 + (False, 0),
         'eye_glint': ((1, 1, 1),) * 3 + (False, 0)}
for name, look in LOOKS.items():
    toon(bpy.data.materials[name], *look)
rig = next(o for o in bpy.data.objects if o.type == 'ARMATURE')
for track in rig.animation_data.nla_tracks:
    track.mute = True
rig.animation_data.action = bpy.data.actions['idle_still_Skeleton']
bpy.context.scene.frame_set(0)
stand = {bone.name: bone.matrix_basis.copy() for bone in rig.pose.bones}
rig.animation_data_clear()
for bone in rig.pose.bones:
    bone.matrix_basis = stand[bone.name]
bpy.context.view_layer.update()
head = rig.pose.bones['head']
head.matrix = Matrix.Translation(head.head) @ Matrix.Rotation(math.radians(7), 4, 'Y') @ Matrix.Rotation(math.radians(-3), 4, 'X') \
    @ Matrix.Translation(-head.head) @ head.matrix
for o in list(bpy.data.objects):
    if o.type != 'MESH':
        continue
    kind = o.name.split('_')
    o.hide_render = kind[0] == 'eye' and kind[1] not in ('white', 'black', 'water')
    if kind[0] != 'eye' and len(o.data.vertices) > 200:
        o.data.materials.append(line)
        hull = o.modifiers.new('ink', 'SOLIDIFY')
        hull.thickness, hull.offset, hull.use_rim, hull.use_flip_normals = .0022 if 'body' in o.name else .0014, 1, False, True
        hull.material_offset = len(o.data.materials)

scene = bpy.context.scene
scene.render.engine = 'CYCLES'
scene.cycles.samples, scene.cycles.max_bounces, scene.cycles.transparent_max_bounces = 48, 1, 24
scene.cycles.use_denoising = False
scene.view_settings.view_transform = 'Standard'
scene.render.film_transparent = True
scene.render.threads_mode, scene.render.threads = 'FIXED', 4
camera = bpy.data.objects.new('camera', bpy.data.cameras.new('camera'))
scene.collection.objects.link(camera)
scene.camera = camera
away, up = 2.9, math.radians(6)
way = Vector((0, -math.cos(up), math.sin(up)))
camera.location = Vector((0, 0, MIDDLE_M)) + way * away
camera.rotation_mode = 'QUATERNION'
camera.rotation_quaternion = (-way).to_track_quat('-Z', 'Y')
camera.data.sensor_width, camera.data.lens = 36, 36 / (WIDTH_M / away)
scene.render.resolution_x = scene.render.resolution_y = SIZE
scene.render.filepath = os.environ.get('TO', os.path.join(HERE, 'crow.png'))
bpy.ops.render.render(write_still=True)

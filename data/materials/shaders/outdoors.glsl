// What the sky's mood does to all that lies outdoors; their programs begin with this text.
param color mood_sun = 1 .95 .82
param color mood_shade = .60 .68 .80
param color mood_ground = 1 1 1
param color mood_horizon = #b4d7e8
param color mood_grade = 1 1 1 0
param float mood_grade_exposure = 1

vec3 graded(vec3 c, float share) {
    return mix(c, mood_grade.rgb * dot(c, vec3(.25, .65, .10)) * 2.2, mood_grade.a * share);
}
